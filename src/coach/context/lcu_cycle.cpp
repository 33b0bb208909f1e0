#include "coach/context/lcu_cycle.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/context/lcu_snapshot.hpp"
#include "coach/context/user_role.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"

namespace tarnivel::coach {

namespace {

// A correction by the user is final, even one that contradicts itself.
MatchRole role_for(const LiveMatch& match, const Json& context, const bridge::BridgeState& bridge) {
    const LivePlayer* me = match.me();
    if (me && (me->role_source == RoleSource::user || me->role_source == RoleSource::contradictions)) return me->role;
    std::optional<std::string_view> likely;
    if (me && match.may_be_coached() && me->has_spell(SummonerSpell::smite) == true)
        likely = match_role_label(MatchRole::jungle);
    return match_role_named(resolve_user_role(context, bridge, likely).value_or(""));
}

}

LcuCycleResult run_lcu_cycle(const bridge::BridgeState& bridge, LiveMatch match) {
    Json context = attach_match_context(bridge::lcu_update_payload(bridge), match, bridge::current_game_id(bridge));
    context.set("laneCorrections", build_lane_assignment_lists(bridge));
    context.set("laneCorrectionsSource", "user_corrections");

    take_lanes(match, context);
    const MatchRole role = role_for(match, context, bridge);
    return {std::move(match), role, std::move(context)};
}

}
