#pragma once
#include <cstdint>
#include <filesystem>
#include <vector>
#include "base/core/result.hpp"

// Data folders of earlier releases under other names. They are read to take over what the user had, never written.
// Lists name candidates in the order in which to try them; whether one exists is for the caller to find out.
namespace tarnivel::settings {

Result<std::filesystem::path> legacy_lite_app_data_dir();  // the earlier lite build's
Result<std::filesystem::path> legacy_lite_data_dir();      // the earlier lite product's

// This program's own data folder, then the two above
std::vector<std::filesystem::path> app_data_dir_candidates();

std::vector<std::filesystem::path> legacy_settings_candidates();
std::vector<std::filesystem::path> legacy_match_history_paths();
std::vector<std::filesystem::path> legacy_match_detail_cache_dir(std::int64_t game_id);
std::vector<std::filesystem::path> legacy_match_timeline_cache_dir(std::int64_t game_id);

}
