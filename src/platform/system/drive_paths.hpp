#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// Paths such as "C:\Games\League of Legends", which Windows programs and the user's settings speak of, and the files
// that they name on this machine.
namespace tarnivel {

// The parts of such a path; whether it exists doesn't matter, nor does a backslash at its end.
std::string_view drive_path_name(std::string_view path);              // empty for a drive's root
std::optional<std::string> drive_path_parent(std::string_view path);  // a drive's root has none
std::string inside_drive_path(std::string_view folder, std::string_view rest);

// The folder that holds the drives as "c:", "d:" and so on: $TARNIVEL_DRIVES, else the one of the compatibility layer
// ($WINEPREFIX or its default).
std::filesystem::path drives_folder();

// Letter case doesn't matter where files exist. A path without a drive letter has no native form, unless it is one.
std::optional<std::filesystem::path> native_path(std::string_view path,
                                                 const std::filesystem::path& drives = drives_folder());

// The way back, on the drive that reaches the file with the shortest path; nothing when no drive does.
std::optional<std::string> drive_path(const std::filesystem::path& path,
                                      const std::filesystem::path& drives = drives_folder());

}
