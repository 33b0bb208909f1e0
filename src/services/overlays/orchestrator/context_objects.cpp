/*
 * Builds two JSON objects from the bridge's state, one about the client's teams and phase, the
 * other about the Mayhem draft and its augment overlay. Both take queue, map and mode from the
 * game facts, and the client's object lets a queue id in the client payload replace that of the
 * facts. Neither changes the state.
 */
#include "services/overlays/orchestrator/context_objects.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/overlays/places/mayhem_surfaces.hpp"

namespace tarnivel::overlays {

Json build_client_context_object(const bridge::BridgeState& state) {
    const Json client = bridge::build_lcu_update_payload(state);
    const Json* enemies = client.find("enemyTeam");
    // An enemyTeam that is present but empty counts as 0, and theirTeam is used only when that key
    // is missing.
    Json context = Json::object({{"allyVisibleCount", client["myTeam"].items().size()},
                                 {"enemyVisibleCount", (enemies ? *enemies : client["theirTeam"]).items().size()},
                                 {"champSelectContextActive", bridge::has_champ_select_session(state)}});
    const bridge::GameFacts facts = bridge::current_game_facts(state);
    context.set("queueId", facts.queue);
    context.set("mapId", facts.map);
    context.set("gameMode", facts.mode);
    // This has to follow the facts, because the later set wins.
    if (const Json* queue = client.find("queueId")) context.set("queueId", *queue);
    for (const char* key : {"gamePhase", "rawGamePhase", "laneAuthority", "laneAuthorityReason"})
        context.set(key, client[key]);
    return context;
}

Json build_mayhem_context_object(const bridge::BridgeState& state) {
    const Json draft = bridge::current_mayhem_draft_context(state);
    const Json* champion = draft.find("championRef");
    // Either source is enough to make it Mayhem. A draft value that isn't a boolean counts as
    // false.
    const bool is_mayhem = bridge::is_current_session_mayhem(state) || draft["isMayhem"].as_bool().value_or(false);
    const bridge::GameFacts facts = bridge::current_game_facts(state);
    const Json shown = bridge::mayhem_overlay_data(state);
    // championKey stands in as championRef when the draft has no reference of its own.
    return Json::object({{"isMayhem", is_mayhem},
                         {"queueId", facts.queue},
                         {"mapId", facts.map},
                         {"gameMode", facts.mode},
                         {"sessionKey", draft["sessionKey"]},
                         {"phase", draft["phase"]},
                         {"championRef", champion ? *champion : draft["championKey"]},
                         {"draftSlotCount", draft["draftSlotHeroes"].items().size()},
                         {"augmentOverlayVisible", mayhem_overlay_should_show(shown)},
                         {"augmentPresentation", shown["presentation"]}});
}

}
