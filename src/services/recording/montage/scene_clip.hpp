#pragma once
#include <optional>
#include <span>
#include <string_view>
#include <vector>
#include "services/recording/montage/match_playback.hpp"
#include "services/recording/montage/video_tools.hpp"

namespace tarnivel::recording {

// How well the player was at a time of his match, from 0 to 1
struct HealthPoint {
    double time = 0, health = 0;
};
struct GameStretch {
    double start = 0, end = 0;
    bool operator==(const GameStretch&) const = default;
};
// What of the match shows how a scene came about: at most 20 s, from what began it. Nothing when less than 3 s are
// there.
std::optional<GameStretch> stretch_around_scene(double time, std::string_view kind, GameStretch recorded,
                                                std::span<const double> official_events,
                                                std::vector<HealthPoint> health);

// A small video of one scene, to be sent with a question about it: {gameId, sceneId, clipId, videoClip}. Takes seconds.
// Fails with a code that begins with "visual_" or "montage_".
Result<Json> make_scene_clip(const Scope& scope, const RecordedMatch& match, std::string_view scene_id,
                             std::span<const double> official_events);

}
