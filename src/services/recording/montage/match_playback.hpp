#pragma once
#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>
#include "services/recording/lookup/recorded_sessions.hpp"

// Where a recorded match's scenes are in its films.
namespace tarnivel::recording {

struct MatchPlayback {
    std::filesystem::path folder;              // of the recording whose index names the scenes
    std::vector<std::filesystem::path> films;  // of a match that was interrupted, each part has its own
    Json scenes;

    std::optional<std::filesystem::path> film_of(const Json& scene) const;
};
const Json& find_scene(const Json& scenes, std::string_view id);  // null when there is none

// Fails with "montage_recording_unavailable". Reads files.
Result<MatchPlayback> find_match_playback(const RecordedMatch& match);

// The part of a match that its film shows around a scene
struct SceneClock {
    Json pieces;
    double start = 0, end = 0;  // by the game's clock

    std::optional<double> video_time(double game_time) const;
};
std::optional<SceneClock> clock_of_scene(const Json& scene);

}
