#pragma once
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <vector>
#include "services/recording/lookup/recorded_sessions.hpp"

// After a match, the places of champions that nobody could read while it was played are read from its video. What came
// of that lies in the recording's folder.
namespace tarnivel::recording {

struct MinimapBackfillCompletion {
    std::string input_id;  // of what it was made from
    std::filesystem::path path;
};
std::optional<MinimapBackfillCompletion> read_minimap_backfill_completion(const std::filesystem::path& session_folder,
                                                                          std::int64_t game_id);
std::optional<MinimapBackfillCompletion> session_backfill_completion(const Json& index_entry, std::int64_t game_id);

// What was seen in the match's videos, for those results that are asked for by their input ids; in the order of time
std::vector<Json> load_backfill_observations(const RecordedMatch& match, std::span<const Json> input_ids);

// What was seen in this one video; nothing without a result.
struct RecordedVideo {
    std::vector<std::filesystem::path> files;
    bool usable = false;
    std::int64_t game_id = 0;
};
std::optional<std::vector<Json>> read_postgame_minimap_backfill(const RecordedVideo& video);

}
