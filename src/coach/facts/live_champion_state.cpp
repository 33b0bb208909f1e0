/*
 * Writes a table of champions by side and role from the live match, and sums up the allies of one
 * lane from such a table. The two meet in the role keys and the "dead" field. The table built here
 * holds no health or resource shares, so from it alone health stays empty, and resource can be
 * known only for champions who don't use mana.
 */
#include "coach/facts/live_champion_state.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/json_optionals.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/runtime_mechanics.hpp"

namespace tarnivel::coach {

namespace {

Json champion_state(const LivePlayer& player) {
    Json state = Json::object();
    append_nonempty(state, "champion", player.champion_name);
    append_nonempty(state, "rawChampionName", text_of((*player.record)["rawChampionName"]));
    set_if_any(state, "level", player.level);
    set_if_any(state, "creepScore", player.scores.creeps);
    set_if_any(state, "creep_score", player.scores.creeps);
    set_if_any(state, "kills", player.scores.kills);
    set_if_any(state, "deaths", player.scores.deaths);
    set_if_any(state, "assists", player.scores.assists);
    // Both keys are left out when the state is unknown, so that silence isn't read as alive.
    if (player.dead) {
        state.set("dead", *player.dead);
        state.set("alive", !*player.dead);
    }
    return state;
}

}

Json build_live_champion_state(const LiveMatch& match) {
    Json allies = Json::object(), enemies = Json::object();
    // A player without a known role or side has no place in the table and is left out.
    for (const LivePlayer& player : match.players)
        if (player.role != MatchRole::unknown && (match.is_ally(player) || match.is_enemy(player)))
            (match.is_ally(player) ? allies : enemies).set(match_role_label(player.role), champion_state(player));
    // Null and not a frame with two empty sides, so that readers can tell that nobody was placed.
    if (allies.empty() && enemies.empty()) return {};
    return Json::object({{"schemaVersion", "live_champion_state_v1"},
                         {"source", "liveclientdata.allgamedata.allPlayers"},
                         {"ally", std::move(allies)},
                         {"enemy", std::move(enemies)}});
}

AllyLaneUnits ally_lane_unit_state(const Json& live_champions, std::string_view lane) {
    AllyLaneUnits units;
    const auto lower = [](std::optional<double>& worst, std::optional<double> share) {
        // Shares outside 0 to 1 are ignored and the least of the others stays: 0.8 and then 0.4
        // gives 0.4. Starting from 1 is harmless, as no valid share is higher.
        if (share && *share >= 0 && *share <= 1) worst = std::min(worst.value_or(1), *share);
    };
    for (std::string_view role : lane_role_codes(lane)) {
        const Json& ally = live_champions["ally"][role];
        // Stays empty until some ally's state is known; from then on a single death makes it true
        // for good.
        if (const auto dead = ally["dead"].as_bool()) units.any_dead = units.any_dead.value_or(false) || *dead;
        lower(units.health, json_first_number({ally["healthPct"], ally["health_pct"]}));
        // A champion known to use something other than mana counts as full, which can't lower the
        // mana share of another. An unknown type adds nothing.
        const auto type = champion_resource_type(player_champion_name(ally));
        if (type == "MANA")
            lower(units.resource,
                  json_first_number({ally["resourcePct"], ally["resource_pct"], ally["manaPct"], ally["mana_pct"]}));
        else if (type)
            lower(units.resource, 1);
    }
    return units;
}

}
