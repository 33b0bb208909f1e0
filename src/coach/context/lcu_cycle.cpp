#include "coach/context/lcu_cycle.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"
#include "base/game/roster_details.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/context/lcu_snapshot.hpp"
#include "coach/context/user_role.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"

namespace tarnivel::coach {

namespace {

// A correction by the user is final, even one that contradicts itself.
MatchRole role_for(const LaneAssignment& assignment, const Json& context, const bridge::BridgeState& bridge) {
    const bool is_corrected = assignment.source == "manual" || assignment.source == "ambiguous";
    return match_role_named((is_corrected ? assignment.lane : resolve_user_role(context, bridge)).value_or(""));
}

}

LcuCycleResult run_lcu_cycle(const bridge::BridgeState& bridge, const Json& snapshot) {
    Json context = attach_match_context(bridge::lcu_update_payload(bridge), snapshot, bridge::current_game_id(bridge));
    context.set("laneCorrections", build_lane_assignment_lists(bridge));
    context.set("laneCorrectionsSource", "user_corrections");

    const Json& read = context;
    const Json& player = active_player_json(snapshot, context);
    const auto assignment =
        resolve_lane_assignment(player, read["myLaneAssignments"], read["laneCorrections"]["myLaneAssignments"]);
    MatchRole role = role_for(assignment, context, bridge);
    if (role == MatchRole::unknown && is_practice_like_game(snapshot) && player_has_smite(player))
        role = MatchRole::jungle;
    return {role, std::move(context)};
}

}
