#include "coach/jungle/objectives/jungle_power.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"
#include "coach/facts/team_power.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::int64_t grown_level = 4;

std::int64_t level_of(const Json& player) { return json_first_integer(player, {"level", "championLevel"}).value_or(0); }

std::int64_t score_of(const Json& player, std::string_view key) {
    const Json* told = player["scores"].find(key);
    return (told ? *told : player[key]).as_i64().value_or(0);
}

struct Jungler {
    const Json& record;
    std::int64_t level = level_of(record), creeps = score_of(record, "creepScore"), kills = score_of(record, "kills"),
                 deaths = score_of(record, "deaths");

    Json growth() const {
        return Json::object({{"champion", json_first_string(record, {"championName", "rawChampionName"})},
                             {"level", level},
                             {"creepScore", creeps}});
    }
    Json profile() const {
        Json all = growth();
        all.set("kills", kills);
        all.set("deaths", deaths);
        return all;
    }
};

Json unavailable(std::string_view reason) {
    return Json::object({{"schema_version", "jungle_power_context_v1"},
                         {"available", false},
                         {"allowsContest", false},
                         {"strongNow", false},
                         {"source", "liveclientdata.allPlayers"},
                         {"reason", reason}});
}

// The game sometimes goes on telling how a player began.
bool looks_stale(const Json& snapshot, const Jungler& ally, const Jungler& enemy) {
    constexpr double by_then_sec = 180;
    constexpr std::ptrdiff_t many = 3;
    if (snapshot["gameData"]["gameTime"].as_f64().value_or(0) < by_then_sec || ally.creeps > 0 || ally.level > 1)
        return false;
    const std::string_view name = json_first_string(ally.record, {"summonerName"});
    return enemy.level >= grown_level ||
           std::ranges::count_if(snapshot_all_players(snapshot), [&](const Json& each) {
               return json_first_string(each, {"summonerName"}) != name && level_of(each) >= grown_level;
           }) >= many;
}

struct Leads {
    std::int64_t level, creeps, kills;
    double value;
};

std::string_view power_state(const Leads& lead) {
    if (lead.kills > 4 || lead.creeps > 31 || lead.level > 1 || lead.value >= 1800) return "dominant";
    if (lead.level >= 1 && lead.creeps >= 24) return lead.kills >= 3 ? "dominant" : "ahead";
    const bool is_ahead = lead.value >= 1000 || lead.creeps > 19 || lead.level > 0 || lead.kills >= 3;
    return is_ahead ? "ahead" : "even_or_unknown";
}

}

double active_player_health(const Json& snapshot, const Json& player) {
    const Json &active = snapshot["activePlayer"], &live = active["championStats"], &own = player["championStats"];
    const auto first = [&](std::string_view key) {
        return json_first_number({live[key], own[key], active[key], player[key]}).value_or(0);
    };
    const double most = first("maxHealth");
    return most > 0 ? first("currentHealth") / most : 0;
}

Json build_jungle_power_context(const Json& snapshot, const Json& player) {
    constexpr double enough_health = 0.55;
    const Json* own = find_team_player_by_role(snapshot, player, OfTeam::same, "JUNGLE");
    if (!own) return unavailable("ally_jungle_live_player_missing");
    const Json* other = find_team_player_by_role(snapshot, player, OfTeam::other, "JUNGLE");
    if (!other) return unavailable("enemy_jungle_live_player_missing");

    const Jungler ally{*own}, enemy{*other};
    if (looks_stale(snapshot, ally, enemy)) {
        Json stale = unavailable("ally_jungle_live_player_stats_stale_or_implausible");
        stale.set("state", "stale_live_client_self_stats");
        stale.set("staleStats", true);
        stale.set("ally", ally.growth());
        stale.set("enemy", enemy.growth());
        return stale;
    }

    const double health = active_player_health(snapshot, player);
    const Leads lead{ally.level - enemy.level, ally.creeps - enemy.creeps, ally.kills - enemy.kills,
                     to_tenths(player_power_score(*own) - player_power_score(*other))};
    const bool is_healthy = health >= enough_health;
    const std::string_view state = is_healthy ? power_state(lead) : "low_health";
    return Json::object({{"schema_version", "jungle_power_context_v1"},
                         {"available", true},
                         {"state", state},
                         {"allowsContest", state == "dominant"},
                         {"strongNow", state == "dominant"},
                         {"source", "liveclientdata.allPlayers"},
                         {"healthReady", is_healthy},
                         {"healthPct", to_thousandths(health)},
                         {"levelLead", lead.level},
                         {"csLead", lead.creeps},
                         {"killLead", lead.kills},
                         {"deathGap", ally.deaths - enemy.deaths},
                         {"valueLead", lead.value},
                         {"ally", ally.profile()},
                         {"enemy", enemy.profile()}});
}

}
