#pragma once
#include <optional>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"
#include "base/game/roles.hpp"
#include "services/bridge/bridge_state.hpp"

// Which role a player of the match plays. The user's own corrections come first, then the position that the game gives,
// then the draft. A lane map goes from role, in any spelling, to champion.
namespace tarnivel::coach {

struct LaneAssignment {
    std::optional<std::string_view> lane;  // "TOP" … "SUPPORT"
    std::string_view source;  // "manual", "official_live" or "assignment_fallback"; else "ambiguous" or "unknown"
    bool operator==(const LaneAssignment&) const = default;
};

// The maps are those of the player's team.
LaneAssignment resolve_lane_assignment(const LivePlayer& player, const Json& drafted_lanes,
                                       const Json& corrected_lanes);
// The same for every player of a match, who gets the role as his. The client context has the maps of both teams.
void take_lanes(LiveMatch& match, const Json& client_context);
LiveMatch read_match_with_lanes(const Json& document, const Json& client_context);  // as read_live_match()

// For those who still read players from the game's document
LaneAssignment resolve_lane_assignment(const Json& player, const Json& drafted_lanes, const Json& corrected_lanes);

// The user's latest corrections: {myLaneAssignments, enemyLaneAssignments}, each from role to champion.
Json build_lane_assignment_lists(const bridge::BridgeState& bridge);
inline Json enemy_lane_assignments(const bridge::BridgeState& bridge) {
    return build_lane_assignment_lists(bridge)["enemyLaneAssignments"];
}

}
