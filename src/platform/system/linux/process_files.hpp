#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>
#include "base/core/result.hpp"

// What the system tells of a process under /proc/PID.
namespace tarnivel {

std::filesystem::path process_folder(std::uint32_t pid);

std::vector<std::uint32_t> process_ids();  // in ascending order; empty when they can't be read

std::vector<std::uint32_t> children_of(std::uint32_t pid);

struct ProcessStat {
    std::string short_name;  // cut by the system
    char state = '?';
    std::uint32_t parent = 0;
    std::int64_t started_ticks = 0;  // since the machine was started
};
std::optional<ProcessStat> read_process_stat(std::uint32_t pid);

// Where an "exe" link points to. The system adds " (deleted)" once the file has been replaced.
std::expected<std::string, std::error_code> read_executable_link(const std::string& link);

}
