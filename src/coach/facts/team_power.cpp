/*
 * Counts who is alive and weighs the teams by rough scores. The scores build on each other:
 * economy, then power with the level added, then the sum of own players minus enemies, positive
 * when the own team leads.
 */
#include "coach/facts/team_power.hpp"

namespace tarnivel::coach {

namespace {

double amount(std::optional<std::uint64_t> count) { return static_cast<double>(count.value_or(0)); }

}

LivingPlayers count_living_players(const LiveMatch& match) {
    LivingPlayers living;
    for (const LivePlayer& player : match.players)
        if (player.dead != true) {
            // A player whose state isn't told counts as living.
            living.own += match.is_ally(player);
            living.enemy += match.is_enemy(player);
        }
    return living;
}

double player_economy_value(const LivePlayer& player) {
    // Items count by number, not price: 3 items, 4 kills, 2 assists and 100 creeps make 4850.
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

}
