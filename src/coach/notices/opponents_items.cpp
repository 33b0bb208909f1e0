/*
 * Gathers what each enemy carries, summed by item id, and tells whether a match is one in which to
 * follow it.
 */
#include "coach/notices/opponents_items.hpp"

namespace tarnivel::coach {

std::optional<ItemCounts> enemy_item_counts(const LivePlayer& player) {
    if (!player.items) return {};
    ItemCounts counts;
    // The same item in two entries, with counts 1 and 2, adds up to 3.
    for (const LiveItem& item : *player.items) counts[item.id] += item.count;
    return counts;
}

std::optional<std::vector<OpponentItems>> opponents_with_items(const LiveMatch& match) {
    if (!match.me() || match.own_team == Team::unknown) return {};
    std::vector<OpponentItems> opponents;
    for (const LivePlayer& enemy : match.enemies()) {
        auto items = enemy_item_counts(enemy);
        // The lookup by team and champion must lead back to this very player, or the name wouldn't
        // tell him apart.
        if (!items || match.player(enemy.team, enemy.champion) != &enemy) continue;
        opponents.push_back(
            {enemy.champion, enemy.role == MatchRole::unknown ? "" : match_role_label(enemy.role), std::move(*items)});
    }
    return opponents;
}

bool opponents_can_be_followed(const TickView& tick) {
    const LiveMatch& match = tick.match;
    // An unknown map passes as the rift, but an unknown mode doesn't pass.
    return match.game_time && !tick.game_key.empty() && tick.role != MatchRole::unknown && match.mode &&
           match.mode != GameMode::aram && match.map.value_or(GameMap::rift) == GameMap::rift;
}

}
