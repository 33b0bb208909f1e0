/*
 * Describes a teammate by joining three sources: the game's word on life and role, his portrait
 * for health, resource and ultimate, and the minimap for distance. build_teammate_state first asks
 * teammate_hud_champion_state for a portrait that is surely his, and what that can't supply stays
 * unknown. teammate_ready then reads the finished state, and counts what is unknown against him.
 */
#include "coach/lanes/teammates.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/presence_readers.hpp"
#include "coach/lanes/player_condition.hpp"
#include "coach/lanes/side_by_side.hpp"
#include "services/evidence/surely_seen.hpp"

namespace tarnivel::coach {

namespace {

// Negative values and non-numbers are skipped, but the first value from 0 up decides. So -1
// followed by 0.4 gives 0.4, while 40 followed by 0.4 gives nothing.
std::optional<double> first_share(const Json& portrait, Keys keys) {
    for (std::string_view key : keys)
        if (const auto share = portrait[key].as_f64(); share && *share >= 0) return *share <= 1 ? share : std::nullopt;
    return {};
}

// The portraits of the team stand in the order of their roles, without the player's own.
std::uint64_t slot_of(MatchRole role, MatchRole own_role) {
    // Counts the roles that come before his and leaves out the player's own. For the fourth role,
    // with the player in the second, that makes 2.
    std::uint64_t slot = 0;
    for (const MatchRole each : known_match_roles) {
        if (each == role) break;
        slot += each != own_role;
    }
    return slot;
}

// Stands in for a champion's name when the portrait has none, so source, role and slot must all
// fit. A portrait without a slot index fails.
bool stands_in_his_slot(const Json& portrait, const Json& state, MatchRole role, MatchRole own_role) {
    const Json* slot = first_member(portrait, {"slotIndex", "slot_index"});
    return json_first_string(state, {"schemaVersion", "schema_version"}) == "ostrel_teammate_hud_champion_state_v1" &&
           json_first_string(state, {"source"}) == "ostrel_teammate_hud" &&
           json_first_string(portrait, {"source"}) == "ostrel_teammate_hud" &&
           json_first_string(portrait, {"role"}) == match_role_label(role) && slot &&
           slot->as_u64() == slot_of(role, own_role);
}

// The portrait is asked only about champions who need mana; for the rest its resource bar has no
// influence.
Answer resource_of(const LivePlayer& player, const Json& portrait) {
    if (!needs_mana(player)) return usual_resource(player);
    const auto shown = first_share(portrait, {"resourcePct", "resource_pct"});
    return shown ? answer_of(*shown >= enough_resource) : Answer::unknown;
}

}

const Json& teammate_hud_champion_state(const LivePlayer& player, const TeamPortraits& portraits) {
    // Static because the method returns a reference, which must stay valid after the call. A
    // portrait that is found is a reference into the visual evidence and lives as long as that
    // does.
    static const Json none;
    const Json* state = first_member(portraits.visual, {"champion_state", "championState"});
    if (!state) return none;
    const Json& portrait = (*state)["ally"][match_role_label(player.role)];
    const std::string champion = icon_champion_key(portrait);
    // A name on the portrait settles the matter alone: a wrong one isn't rescued by the right
    // slot.
    const bool is_his = champion.empty() ? stands_in_his_slot(portrait, *state, player.role, portraits.own_role)
                                         : player.is_champion(champion);
    // A missing confidence counts as 0, whereas a missing word on death doesn't rule the portrait
    // out.
    return is_his && evidence::evidence_entry_is_fresh(portrait, portraits.frame, portraits.now_ms) &&
                   portrait["confidence"].as_f64().value_or(0) >= evidence::surely_seen &&
                   portrait["dead"].as_bool() != true
               ? portrait
               : none;
}

std::optional<TeammateState> build_teammate_state(const LivePlayer& player, const StatusScene& scene) {
    // Compares addresses: he must be the very entry that the match gives for his role.
    if (scene.match().ally_in(player.role) != &player) return {};
    const Json& portrait =
        teammate_hud_champion_state(player, {scene.visual, scene.frame, scene.tick.role, scene.tick.now_ms});
    const Json* ultimate = first_member(portrait, {"ultimateReady", "ultimate_ready"});
    TeammateState state{.hp_ratio = first_share(portrait, {"healthPct", "health_pct"}),
                        .champion_key = player.champion,
                        .lane = player.role,
                        .alive = opposite(answer_of(player.dead)),
                        .mana_ok = resource_of(player, portrait),
                        .ultimate_ready = answer_of(ultimate ? ultimate->as_bool() : std::nullopt)};

    // One of the two distances is filled at most. An icon in his role gives the upper bound, with
    // both radii added, and goes to the exact or the estimated field by its own mark. Without such
    // an icon there is only an estimate by champion, and that only if he is known to be alive.
    const StatusPosition* position = scene.position_of(&player);
    if (position && position->role() == player.role)
        (position->is_estimated() ? state.estimated_distance : state.exact_distance) =
            position_distance_bound(*position, scene.own);
    else if (player.dead == false)
        state.estimated_distance = estimated_ally_distance_bound(scene.visual, player.champion, scene.own.at);
    return state;
}

// The ultimate isn't asked for. Missing health counts as 0, and an unknown life or resource isn't
// a yes.
bool teammate_ready(const TeammateState& teammate) {
    return teammate.alive == Answer::yes && teammate.hp_ratio.value_or(0) >= enough_health &&
           teammate.mana_ok == Answer::yes;
}

// Both distances keep a column of their own, so a reader can tell an estimate from a sighting.
Json companion_status_rows(std::span<const TeammateState> teammates) {
    Json rows = Json::array();
    for (const TeammateState& each : teammates)
        rows.push(Json::object({{"champion", each.champion_key},
                                {"role", match_role_label(each.lane)},
                                {"distance", each.exact_distance},
                                {"overlapDistanceUpper", each.estimated_distance},
                                {"alive", answer_json(each.alive)},
                                {"health", each.hp_ratio},
                                {"manaReady", answer_json(each.mana_ok)},
                                {"ultimateReady", answer_json(each.ultimate_ready)}}));
    return rows;
}

}
