#include "coach/questions/team_lists.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/lane_champions.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"

namespace tarnivel::coach {

namespace {

bool are_full(const QuestionTeams& teams) { return teams.own.size() == team_size && teams.enemy.size() == team_size; }

std::vector<std::string> champions_of(const Json& team) {
    std::vector<std::string> champions;
    for (const Json& member : team.items())
        if (std::string name = payload_champion_name(member); !name.empty()) champions.push_back(std::move(name));
    return champions;
}

QuestionTeams teams_in_game(const Json& snapshot) {
    constexpr std::size_t longest_name = 80;
    QuestionTeams teams;
    const auto players = snapshot_all_players(snapshot);
    const Json* self = find_player_entry(snapshot["activePlayer"], players);
    const std::string_view own_team = self ? text_of((*self)["team"]) : "";
    if (!is_side(own_team)) return teams;
    for (const Json& player : players) {
        const std::string_view team = text_of(player["team"]), name = trim(text_of(player["championName"]));
        auto& list = team == own_team ? teams.own : teams.enemy;
        if (is_side(team) && !name.empty() && name.size() <= longest_name && list.size() < team_size)
            list.emplace_back(name);
    }
    return teams;
}

}

std::optional<QuestionTeams> question_teams(const Json& client, const Json& snapshot, bool is_mayhem) {
    QuestionTeams teams{champions_of(client["myTeam"]), champions_of(client["enemyTeam"])};
    if (!are_full(teams)) {
        QuestionTeams live = teams_in_game(snapshot);
        if (are_full(live)) {
            teams = std::move(live);
        } else {
            if (teams.own.empty()) teams.own = std::move(live.own);
            if (teams.enemy.empty()) teams.enemy = std::move(live.enemy);
        }
    }
    if (are_full(teams)) return teams;
    const bool is_small = !teams.own.empty() && teams.own.size() <= team_size && teams.enemy.size() <= team_size;
    const bool is_practice =
        snapshot["gameData"]["gameMode"].as_text() == "PRACTICETOOL" || is_practice_like_game(snapshot);
    if (is_mayhem || !is_small || !is_practice) return {};
    teams.is_practice = true;
    return teams;
}

}
