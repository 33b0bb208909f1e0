#pragma once
#include <filesystem>
#include <vector>
#include "base/core/result.hpp"

// Recordings are large, and old ones are deleted without asking. So they go only into folders that this program has
// prepared itself and knows again: named "Tarnivel", with a marker in them, reached by no link, and empty when it took
// them over. No other user can look or write into them. Recordings lie in "data/raw" below.
namespace tarnivel::recording {

inline constexpr std::size_t most_managed_directories = 32;

// The folder for recordings in the one that the player picked, which needn't exist yet. Fails with
// "recording_directory_invalid".
Result<std::filesystem::path> managed_directory_for_parent(const std::filesystem::path& parent);

// These fail with "recording_directory_invalid", or with "recording_directory_not_managed" for a folder of another
// kind.
Result<> check_managed_directory_name(const std::filesystem::path& folder);  // by its path alone
Result<> check_managed_directory_path(const std::filesystem::path& folder);  // also by what is there

bool has_recording_directory_marker(const std::filesystem::path& folder);

// Both return the folder's real path where it exists. Preparing creates and marks it, and fails also when it holds
// something else or can't be written to. One of those `prepared` before may have lost its marker: hidden files are
// easily left behind when recordings move to a new disk.
Result<std::filesystem::path> resolve_recording_directory(const std::filesystem::path& folder);
Result<std::filesystem::path> prepare_recording_directory(const std::filesystem::path& folder,
                                                          const std::vector<std::filesystem::path>& prepared = {});

// The same for a folder that was prepared before, where it is there: its disk may only be unplugged, so nothing is
// created in its place.
Result<> mark_recording_directory_again(const std::filesystem::path& folder);

inline std::filesystem::path recordings_below(const std::filesystem::path& folder) { return folder / "data" / "raw"; }

}
