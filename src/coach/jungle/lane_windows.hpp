#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "coach/facts/lane_positions.hpp"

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

// What is remembered of each lane from tick to tick
struct AllyHealthSample {
    std::string_view role;
    std::uint64_t observed_at_ms = 0;
    double health = 0;
};
struct LaneWindowMemory {
    std::vector<AllyHealthSample> ally_health;  // of the last seconds
    std::optional<std::uint64_t> first_seen_ms, last_seen_ms;
    std::uint64_t camera_until_ms = 0;  // so long the camera counts as recently on the lane
};
using LaneWindowMemories = std::array<LaneWindowMemory, 3>;  // top, mid, bot

// The jungler in one tick
struct JunglerView {
    const Json& visual_evidence;  // with the icons on the minimap
    const Json& champions;        // "live_champion_state_v1" with the enemy jungler's tracking
    const Json& live_context;     // what others have told of the match lately
    OwnChampion self;
    std::string_view camera_lane;  // empty when it isn't known
    std::uint64_t now_ms = 0;
};
std::optional<LaneWindowRecord> choose_lane_window(LaneWindowMemories& memories, const JunglerView& view);

// The camera's word on the lane counts no more.
void forget_camera(LaneWindowMemories& memories, std::string_view lane);

// The lane that is worth a look: as others say, else that of the window. Empty when there is none.
std::string_view jungle_target_lane(const Json& live_context, const std::optional<LaneWindowRecord>& window);

// For documents: the situation on the map under the name of the lane, where the player is, and the ally in trouble
Json river_presence_evidence_json(const LaneWindowRecord& window);
Json self_nearby_evidence_json(const LaneWindowRecord& window);
Json low_hp_rescue_window_json(const AllyHealthAlert& alert, std::string_view strong_proximity_source);

}
