#pragma once
#include <optional>
#include <string_view>
#include "coach/lanes/status_evidence.hpp"

// Whether the enemy jungler, or enemies in numbers, may punish who goes forward.
namespace tarnivel::coach {

// What the coach keeps of the enemy jungler's whereabouts: "enemy_jungle_tracking_state_v1", and of this moment
bool is_current_tracking(const Json& tracking, double game_time, std::uint64_t now_ms);

inline constexpr double sure_side = 0.65;  // confidence from which on a projection is believed
// None when there is nothing current.
std::optional<JunglerProjection> read_enemy_jungler_projection(const Json& tracking, double game_time,
                                                               std::uint64_t now_ms);

// Whether a jungler on this side of the map is a danger: to who stands at the position, else to the lane
bool side_threatens(std::string_view side, const std::optional<MapPoint>& position, std::string_view lane);

struct JunglerThreat {
    std::vector<std::string_view> reasons;  // codes against going forward
    bool possible_threat = false;           // he may be near, but that isn't sure
    bool threat = false;
    bool covered = false;  // the player's own jungler is near
};
struct ThreatenedPlace {
    std::optional<MapPoint> position;
    std::string_view lane;
    bool covered = false;
};
JunglerThreat jungler_threat(EnemyJungler state, const std::optional<JunglerProjection>& projection,
                             const ThreatenedPlace& place);

// With the numbers nearby, for the player himself
JunglerThreat trade_risk_reasons(const TopStatusEvidence& evidence);
// Unknown while allies whose place isn't known could make up for it
Answer not_outnumbered(const TopStatusEvidence& evidence);

}
