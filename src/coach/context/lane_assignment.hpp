#pragma once
#include "base/game/live_match.hpp"
#include "services/bridge/bridge_state.hpp"

// Which role a player of the match plays. The user's own corrections come first, then the position that the game gives,
// then the draft; who has Smite is the jungler when nobody says more. A lane map goes from role, in any spelling, to
// champion.
namespace tarnivel::coach {

// By the game's own word, whatever is known beside it
MatchRole position_in_game(const LivePlayer& player);

// Gives every player of the match his role. The client context has the maps of both teams.
void take_lanes(LiveMatch& match, const Json& client_context);
void take_version(LiveMatch& match, const Json& client_context);  // of the game, where that doesn't tell it itself
LiveMatch read_match_with_lanes(const Json& document, const Json& client_context);  // as read_live_match(), with both

// The user's latest corrections: {myLaneAssignments, enemyLaneAssignments}, each from role to champion.
Json build_lane_assignment_lists(const bridge::BridgeState& bridge);
inline Json enemy_lane_assignments(const bridge::BridgeState& bridge) {
    return build_lane_assignment_lists(bridge)["enemyLaneAssignments"];
}

}
