#include "coach/facts/team_power.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"

namespace tarnivel::coach {

std::optional<std::int64_t> player_creep_score(const Json& player) {
    const Json& scores = player["scores"];
    return json_first_integer(
        {scores["creepScore"], scores["creep_score"], player["creepScore"], player["creep_score"]});
}

std::optional<std::int64_t> player_champion_level(const Json& player) {
    return json_first_integer(player, {"level", "championLevel", "champion_level"});
}

LivingPlayers count_team_players_by_death(const Json& snapshot, const Json& player) {
    LivingPlayers living;
    for (const Json& other : snapshot_all_players(snapshot))
        if (other["isDead"].as_bool() != true) ++(other["team"] == player["team"] ? living.own : living.enemy);
    return living;
}

std::size_t count_player_items(const Json& player) {
    return static_cast<std::size_t>(std::ranges::count_if(player["items"].items(), [](const Json& item) {
        return json_first_integer(item, {"itemID", "itemId", "id"}).value_or(0) > 0;
    }));
}

double player_economy_value(const Json& player) {
    const Json& scores = player["scores"];
    const Json* creeps = first_member(scores, {"creepScore", "creep_score"});
    return 500 * static_cast<double>(count_player_items(player)) + 300 * scores["kills"].as_f64().value_or(0) +
           75 * scores["assists"].as_f64().value_or(0) + 20 * (creeps ? creeps->as_f64().value_or(0) : 0);
}

double player_power_score(const Json& player) {
    return player_economy_value(player) + 250 * player["level"].as_f64().value_or(0);
}

double team_power_diff(const Json& snapshot, const Json& player) {
    double lead = 0;
    for (const Json& each : snapshot_all_players(snapshot))
        lead += text_of(each["team"]) == text_of(player["team"]) ? player_power_score(each) : -player_power_score(each);
    return lead;
}

}
