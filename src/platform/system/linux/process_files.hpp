#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

// What the system tells of a process under /proc/PID.
namespace tarnivel {

std::filesystem::path process_folder(std::uint32_t pid);

std::vector<std::uint32_t> process_ids();  // in ascending order; empty when they can't be read

// Where an "exe" link points to. The system adds " (deleted)" once the file has been replaced.
std::optional<std::filesystem::path> read_executable_link(const std::filesystem::path& link);

}
