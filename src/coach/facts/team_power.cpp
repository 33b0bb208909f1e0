#include "coach/facts/team_power.hpp"
#include <algorithm>
#include <numeric>

namespace tarnivel::coach {

namespace {

double amount(std::optional<std::uint64_t> count) { return static_cast<double>(count.value_or(0)); }

}

LivingPlayers count_living_players(const LiveMatch& match, double back_within) {
    LivingPlayers living;
    for (const LivePlayer& player : match.players)
        if (player.dead != true || player.respawns_in.value_or(back_within) < back_within) {
            living.own += match.is_ally(player);
            living.enemy += match.is_enemy(player);
        }
    return living;
}

double back_in(const LiveMatch& match) { return match.own_dead() == true ? match.me()->respawns_in.value_or(0) : 0; }

double player_economy_value(const LivePlayer& player) {
    const std::size_t items = player.items ? player.items->size() : 0;
    return 500 * static_cast<double>(items) + 300 * amount(player.scores.kills) + 75 * amount(player.scores.assists) +
           20 * amount(player.scores.creeps);
}

double player_power_score(const LivePlayer& player) {
    return player_economy_value(player) + 250 * amount(player.level);
}

double team_power_diff(const LiveMatch& match) {
    double lead = 0;
    for (const LivePlayer& player : match.allies()) lead += player_power_score(player);
    for (const LivePlayer& player : match.enemies()) lead -= player_power_score(player);
    return lead;
}

double earned_gold(const ItemPrices& prices, const LivePlayer& player) {
    constexpr double kill = 300, assist = 100, creep = 20, share_of_items = 0.5;
    const double score = kill * amount(player.scores.kills) + assist * amount(player.scores.assists) +
                         creep * amount(player.scores.creeps);
    const auto items = items_worth(prices, player);
    return items ? share_of_items * static_cast<double>(*items) + (1 - share_of_items) * score : score;
}

std::int64_t team_gold_lead(const LiveMatch& match) {
    constexpr double tower = 400;
    const ItemPrices prices = item_prices_of(match);
    double lead = 0;
    for (const LivePlayer& player : match.allies()) lead += earned_gold(prices, player);
    for (const LivePlayer& player : match.enemies()) lead -= earned_gold(prices, player);
    for (const LiveEvent& event : match.events)
        if (event.kind == LiveEvent::Kind::turret_killed && event.owner != Team::unknown)
            lead += event.owner == match.own_team ? -tower : tower;
    return static_cast<std::int64_t>(lead);
}

std::vector<double> gathered_strengths(const LivePlayers& players, const LiveMatch& match) {
    constexpr double each_level = 250;
    const ItemPrices prices = item_prices_of(match);
    const bool are_all_priced = std::ranges::all_of(
        players, [&](const LivePlayer* player) { return items_worth(prices, *player).has_value(); });
    std::vector<double> strengths;
    for (const LivePlayer* player : players)
        strengths.push_back(are_all_priced ? earned_gold(prices, *player) + each_level * amount(player->level)
                                           : player_power_score(*player));
    return strengths;
}

const LivePlayer* strongest_of(const LivePlayers& players, const LiveMatch& match) {
    const std::vector<double> strengths = gathered_strengths(players, match);
    return players.empty() ? nullptr
                           : players[static_cast<std::size_t>(std::ranges::max_element(strengths) - strengths.begin())];
}

LivePlayers players_of(const LiveMatch& match, Team team) {
    LivePlayers players;
    for (const LivePlayer& player : match.of(team)) players.push_back(&player);
    return players;
}
LivePlayers friends_of_player(const LiveMatch& match) {
    LivePlayers friends = players_of(match, match.own_team);
    std::erase(friends, match.me());
    return friends;
}

bool is_away(const LivePlayer& player, const LiveMatch& match) {
    constexpr double a_moment = 10;
    return player.dead == true && player.respawns_in.value_or(0) > back_in(match) + a_moment;
}
LivePlayers at_hand(LivePlayers players, const LiveMatch& match) {
    const auto is_gone = [&](const LivePlayer* player) { return is_away(*player, match); };
    if (!std::ranges::all_of(players, is_gone)) std::erase_if(players, is_gone);
    return players;
}

bool dies_often(const LivePlayer& player) {
    constexpr std::uint64_t often = 3;
    const auto& [kills, deaths, assists, creeps, wards] = player.scores;
    return deaths.value_or(0) >= often && deaths.value_or(0) > kills.value_or(0) + assists.value_or(0) / 2;
}

bool is_fed(const LivePlayer& player, const LiveMatch& match) {
    constexpr std::int64_t clear_score = 3, good_score = 2;
    constexpr double clearly_more = 1.2;
    const auto score = static_cast<std::int64_t>(player.scores.kills.value_or(0)) -
                       static_cast<std::int64_t>(player.scores.deaths.value_or(0));
    if (score >= clear_score || score < good_score) return score >= clear_score;
    LivePlayers all;
    for (const LivePlayer& each : match.players) all.push_back(&each);
    const std::vector<double> strengths = gathered_strengths(all, match);
    const double mean = std::accumulate(strengths.begin(), strengths.end(), 0.0) / static_cast<double>(all.size());
    return player.place < strengths.size() && strengths[player.place] >= clearly_more * mean;
}

const LivePlayer* best_company(LivePlayers friends, const LiveMatch& match) {
    const auto is_bad = [](const LivePlayer* player) { return dies_often(*player); };
    if (!std::ranges::all_of(friends, is_bad)) std::erase_if(friends, is_bad);
    return strongest_of(friends, match);
}

}
