#pragma once
#include <filesystem>
#include <optional>
#include <string_view>
#include "services/recording/lookup/recorded_sessions.hpp"

// Where a recorded match's scenes are in its video.
namespace tarnivel::recording {

struct MatchPlayback {
    std::filesystem::path video;
    Json scenes;  // of the recording's index

    const Json& scene(std::string_view id) const;  // null when there is none
};
// Fails with "montage_recording_unavailable". Reads files.
Result<MatchPlayback> find_match_playback(const RecordedMatch& match);

// The part of a match that the video shows around a scene
struct SceneClock {
    Json pieces;
    double start = 0, end = 0;  // by the game's clock

    std::optional<double> video_time(double game_time) const;
};
std::optional<SceneClock> clock_of_scene(const Json& scene);

}
