/*
 * Joins the running match with what the client and the user know, for one tick. The match context
 * is attached first and the corrections are put into it; then the lanes and the version are taken
 * from it, and the user's role comes last because it depends on the source that take_lanes()
 * noted. The overload with services also looks for a missing version.
 */
#include "coach/context/lcu_cycle.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/context/lcu_snapshot.hpp"
#include "coach/context/user_role.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/draft/draft_runtimes.hpp"

namespace tarnivel::coach {

namespace {

// A correction by the user is final, even one that contradicts itself.
MatchRole role_for(const LiveMatch& match, const Json& context, const bridge::BridgeState& bridge) {
    const LivePlayer* me = match.me();
    // After take_lanes() a contradictory player has the role unknown, which is returned as it is
    // instead of asking resolve_user_role().
    if (me && (me->role_source == RoleSource::user || me->role_source == RoleSource::contradictions)) return me->role;
    std::optional<std::string_view> likely;
    // Smite is only a hint that resolve_user_role() may weigh.
    if (me && match.may_be_coached() && me->has_spell(SummonerSpell::smite) == true)
        likely = match_role_label(MatchRole::jungle);
    return match_role_named(resolve_user_role(context, bridge, likely).value_or(""));
}

}

LcuCycleResult run_lcu_cycle(const bridge::BridgeState& bridge, LiveMatch match) {
    Json context = attach_match_context(bridge::lcu_update_payload(bridge), match, bridge::current_game_id(bridge));
    // take_lanes() reads the corrections from the context, so they must be there before it runs.
    context.set("laneCorrections", build_lane_assignment_lists(bridge));
    context.set("laneCorrectionsSource", "user_corrections");

    take_lanes(match, context);
    take_version(match, context);
    // It has a map of its own, whatever the game says.
    if (bridge::is_current_session_mayhem(bridge) && match.map.value_or(GameMap::rift) == GameMap::rift)
        match.map = GameMap::abyss;
    const MatchRole role = role_for(match, context, bridge);
    return {std::move(match), role, std::move(context)};
}

LcuCycleResult run_lcu_cycle(const bridge::ServiceContext& services, LiveMatch match) {
    LcuCycleResult cycle = run_lcu_cycle(services.bridge, std::move(match));
    find_version(services, cycle.match, cycle.context);
    return cycle;
}

void find_version(const bridge::ServiceContext& services, LiveMatch& match, Json& client_context) {
    // The program's version goes into the context even if the match already has one;
    // take_version() then fills only an empty version.
    if (std::as_const(client_context)["lcuRuntime"]["gameVersion"].is_null())
        if (const auto version = draft::game_program_version(services))
            client_context.member("lcuRuntime").set("gameVersion", *version);
    take_version(match, client_context);
}

}
