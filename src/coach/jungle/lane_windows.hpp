#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Lanes where a jungler could do something right now: an enemy has come too far, or an ally is pressed. A lane is
// "top", "mid" or "bot".
namespace tarnivel::coach {

// An ally who is low on health or loses it fast
struct AllyHealthAlert {
    std::string_view lane, role;
    std::string_view source;  // "low_health", "recent_health_drop" or "low_health_and_recent_drop"
    double health_pct = 0, drop_pct = 0;
    bool strong = false;
};
inline constexpr std::uint64_t health_drop_window_ms = 5000;  // over which a drop is measured

struct LaneWindowCandidate {
    std::string_view lane;
    std::string_view kind;  // "enemy_over_river_window" or "ally_pressing_countergank_window"
    std::optional<double> enemy_progress, ally_progress;  // along the lane
    std::optional<AllyHealthAlert> ally_alert;
    std::string enemy_champion;                // empty when he wasn't recognised
    std::string_view source;                   // what shows that the player can come
    std::string_view strong_proximity_source;  // the same when he is close; else empty
    double score = 0;
};

// A candidate that has lasted
struct LaneWindowRecord : LaneWindowCandidate {
    std::uint64_t age_ms = 0, first_seen_at_ms = 0;
    double rank = 0;
    bool camera_on_lane = false, camera_recently_on_lane = false;
};

}
