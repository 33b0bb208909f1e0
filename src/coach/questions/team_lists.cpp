/*
 * Settles which champions both teams have, from two sources: the client's lists and the live
 * match. Full client lists win, then full live ones, and otherwise a side that the client left
 * empty is filled from the match. What is still incomplete passes just as practice.
 */
#include "coach/questions/team_lists.hpp"
#include "base/core/text.hpp"
#include "base/game/lane_champions.hpp"
#include "base/game/live_snapshot.hpp"

namespace tarnivel::coach {

namespace {

bool are_full(const QuestionTeams& teams) { return teams.own.size() == team_size && teams.enemy.size() == team_size; }

// Members without a readable name are dropped, so a hidden pick makes the list short and are_full
// fails.
std::vector<std::string> champions_of(const Json& team) {
    std::vector<std::string> champions;
    for (const Json& member : team.items())
        if (std::string name = payload_champion_name(member); !name.empty()) champions.push_back(std::move(name));
    return champions;
}

QuestionTeams teams_in_game(const LiveMatch& match) {
    constexpr std::size_t longest_name = 80;
    QuestionTeams teams;
    for (const LivePlayer& player : match.players) {
        const std::string_view name = trim(player.champion_name);
        auto& list = match.is_ally(player) ? teams.own : teams.enemy;
        const bool is_in_a_team = match.is_ally(player) || match.is_enemy(player);
        // The cap also keeps a match with extra players from growing a list past a full team.
        if (is_in_a_team && !name.empty() && name.size() <= longest_name && list.size() < team_size)
            list.emplace_back(name);
    }
    return teams;
}

}

std::optional<QuestionTeams> question_teams(const Json& client, const LiveMatch& match, bool is_mayhem) {
    QuestionTeams teams{champions_of(client["myTeam"]), champions_of(client["enemyTeam"])};
    if (!are_full(teams)) {
        QuestionTeams live = teams_in_game(match);
        if (are_full(live)) {
            teams = std::move(live);
        } else {
            // A side is taken whole from one source, so no champion can be listed twice under two
            // spellings.
            if (teams.own.empty()) teams.own = std::move(live.own);
            if (teams.enemy.empty()) teams.enemy = std::move(live.enemy);
        }
    }
    if (are_full(teams)) return teams;
    // The enemies may be missing altogether, as in practice alone, but not the own side.
    const bool is_small = !teams.own.empty() && teams.own.size() <= team_size && teams.enemy.size() <= team_size;
    if (is_mayhem || !is_small || (match.mode != GameMode::practice_tool && !match.is_practice_like())) return {};
    teams.is_practice = true;
    return teams;
}

}
