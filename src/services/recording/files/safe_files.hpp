#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/file_streams.hpp"
#include "base/core/result.hpp"

// Recordings lie where the user wants them, pages load them and clean-up deletes them. Here it is decided whether a
// path may be touched: it must really lie where it claims to, and no link leads away. What can't be read isn't safe.
namespace tarnivel::recording {

bool is_link(const std::filesystem::path& path);
bool directory_within_root(const std::filesystem::path& root, const std::filesystem::path& folder);
bool file_within_directory(const std::filesystem::path& folder, const std::filesystem::path& file);

// Whether a file may be made there, or written on: it is no link, and lies in the folder if it is there.
bool may_write_in(const std::filesystem::path& folder, const std::filesystem::path& file);
bool is_plain_file(const std::filesystem::path& path);          // neither a folder nor a link
std::uintmax_t size_so_far(const std::filesystem::path& file);  // 0 where there is none

// A link is neither; an empty one isn't usable.
bool is_usable_file(const std::filesystem::path& path);
bool is_usable_folder(const std::filesystem::path& path);

void prune_empty_directories(const std::filesystem::path& root, const std::filesystem::path& folder);

bool is_recorder_session_dir(const std::filesystem::path& root, const std::filesystem::path& folder);
std::vector<std::filesystem::path> list_recorder_session_dirs(const std::filesystem::path& root);  // in their order
// The match in its name. One that began before its match had a number is named by the time.
std::optional<std::int64_t> game_of_recording(const std::filesystem::path& folder);
// Those that may be of this match, by their names alone
std::vector<std::filesystem::path> recordings_of_game(const std::filesystem::path& root, std::int64_t game);

}
