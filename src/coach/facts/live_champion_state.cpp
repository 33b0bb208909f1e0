#include "coach/facts/live_champion_state.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/context/runtime_mechanics.hpp"
#include "coach/facts/team_power.hpp"

namespace tarnivel::coach {

namespace {

std::optional<double> health(const Json& player, const Json& stats) {
    const double current = json_first_number({stats["currentHealth"], player["currentHealth"]}).value_or(0);
    const double most = json_first_number({stats["maxHealth"], player["maxHealth"]}).value_or(0);
    return most > 0 && current > 0 ? std::optional(to_thousandths(current / most)) : std::nullopt;
}

std::optional<double> resource(const Json& player, const Json& stats) {
    const auto most =
        json_first_number({stats["resourceMax"], stats["maxMana"], player["resourceMax"], player["maxMana"]});
    const auto current = json_first_number(
        {stats["resourceValue"], stats["currentMana"], player["resourceValue"], player["currentMana"]});
    if (!most || (*most > 0 && !current)) return {};
    return *most > 0 ? to_thousandths(std::clamp(*current / *most, 0.0, 1.0)) : 1.0;
}

Json champion_state(const Json& player) {
    Json state = Json::object();
    auto set = [&](std::string_view key, const auto& value) {
        if (value) state.set(key, *value);
    };
    const Json &scores = player["scores"], &stats = player["championStats"];
    append_nonempty(state, "champion", json_first_string(player, {"championName", "rawChampionName"}));
    append_nonempty(state, "rawChampionName", json_first_string(player, {"rawChampionName"}));
    append_nonempty(state, "championKey", json_first_string(player, {"championKey", "alias"}));
    set("level", player_champion_level(player));
    const auto creeps = player_creep_score(player);
    set("creepScore", creeps);
    set("creep_score", creeps);
    for (const char* score : {"kills", "deaths", "assists"}) set(score, json_first_integer(scores, {score}));
    set("healthPct", health(player, stats));
    set("resourcePct", resource(player, stats));
    if (auto dead = player["isDead"].as_bool()) {
        state.set("dead", *dead);
        state.set("alive", !*dead);
    }
    return state;
}

}

Json build_live_champion_state(const Json& snapshot, const Json& client_context, const Json& active_player) {
    const auto own_team = active_player["team"].as_text();
    if (!own_team) return {};
    Json allies = Json::object(), enemies = Json::object();
    for (const Json& player : snapshot_all_players(snapshot)) {
        const auto team = player["team"].as_text();
        if (!team) continue;
        const bool is_ally = *team == *own_team;
        if (const auto lane = assigned_lane_label(player, is_ally, client_context))
            (is_ally ? allies : enemies).set(*lane, champion_state(player));
    }
    if (allies.empty() && enemies.empty()) return {};
    return Json::object({{"schemaVersion", "live_champion_state_v1"},
                         {"source", "liveclientdata.allgamedata.allPlayers"},
                         {"ally", std::move(allies)},
                         {"enemy", std::move(enemies)}});
}

AllyLaneUnits ally_lane_unit_state(const Json& live_champions, std::string_view lane) {
    AllyLaneUnits units;
    const auto lower = [](std::optional<double>& worst, std::optional<double> share) {
        if (share && *share >= 0 && *share <= 1) worst = std::min(worst.value_or(1), *share);
    };
    for (std::string_view role : lane_role_codes(lane)) {
        const Json& ally = live_champions["ally"][role];
        if (const auto dead = ally["dead"].as_bool()) units.any_dead = units.any_dead.value_or(false) || *dead;
        lower(units.health, json_first_number({ally["healthPct"], ally["health_pct"]}));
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
