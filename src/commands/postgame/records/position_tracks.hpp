#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::commands {

// Where somebody was at one moment. Times are milliseconds of the game.
struct PositionAnchor {
    enum class Source { timeline_frame, death, live_minimap, video_minimap };

    double x = 0, y = 0;
    std::int64_t time_ms = 0;
    Source source = Source::timeline_frame;
    double confidence = 0;  // only of what was read from a video
};

// Deaths, ways back and everything else after which somebody is suddenly in another place
struct LifeEvent {
    std::int64_t time_ms = 0;
    bool is_death = false;
    auto operator<=>(const LifeEvent&) const = default;
};

struct PositionTrack {
    std::int64_t participant = 0;
    bool is_ally = false;                                     // of the reviewed player, or himself
    std::vector<PositionAnchor> anchors;                      // in the order of time
    std::vector<LifeEvent> life_events;                       // the same; of allies alone
    std::vector<std::pair<std::int64_t, std::int64_t>> dead;  // from when to before when; of allies alone

    bool is_dead_at(std::int64_t time_ms) const;
};

struct PositionTracks {
    std::int64_t duration_ms = 0, focus = 0;
    std::array<PositionTrack, 10> players;  // by their numbers

    bool are_empty() const;
};

// All that is known of the ten players' places: of allies from the official timeline and the reviewed player's minimap,
// of enemies from his minimap alone. Takes a "coach_timeline_v1" and the recorded moments of the same match, with what
// its videos showed as `postgame_video_minimap`. None when they don't belong together, or it is no match of ten.
std::optional<PositionTracks> gather_position_tracks(const Json& coach_timeline, const Json& observations,
                                                     std::int64_t game_id);

}
