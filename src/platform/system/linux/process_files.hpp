#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

// What the system tells of a process under /proc/PID.
namespace tarnivel {

std::filesystem::path process_folder(std::uint32_t pid);

// Where an "exe" link points to. The system adds " (deleted)" once the file has been replaced.
std::optional<std::filesystem::path> read_executable_link(const std::filesystem::path& link);

}
