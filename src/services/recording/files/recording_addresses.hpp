#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// Pages may not open files. They reach recordings under addresses of the program's own.
namespace tarnivel::recording {

// Of a file below one of the folders for recordings; nothing for any other.
std::optional<std::string> overlay_url_for_recording_path(std::string_view path);

// In such an address, a folder that the player chose stands under an id, not under its path. Nothing unless the folder
// is still there and marked as one for recordings.
std::optional<std::filesystem::path> recording_folder_by_id(std::string_view id);

std::string percent_encode_url_path(std::string_view text);

// Whether pages may be given what lies there: a video or picture, by a path that leads nowhere else.
bool is_safe_recording_relative_path(std::string_view path);

}
