/*
 * Compares each player's item ids with those of the previous update and keeps the game time of the
 * last difference, which inventory_change_json reports with its age in whole seconds.
 */
#include "coach/facts/inventory_changes.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

void update_inventory_changes(InventoryChangeTracker& tracker, const LiveMatch& match, bool is_continuous) {
    if (!is_continuous) tracker.clear();
    for (const LivePlayer& player : match.players) {
        if (!player.items) {
            // Forgetting him makes his next known items a fresh start, not a change.
            tracker.erase(player.place);
            continue;
        }
        std::vector<std::uint64_t> ids;
        for (const LiveItem& item : *player.items) ids.push_back(item.id);
        // Sorted, so that moving items between slots is no change, while a second entry of the
        // same id is one.
        std::ranges::sort(ids);
        const auto [known, is_new] = tracker.try_emplace(player.place);
        if (!is_new && known->second.item_ids != ids) known->second.changed_at = match.game_time;
        known->second.item_ids = std::move(ids);
    }
}

Json inventory_change_json(const InventoryChangeTracker& tracker, const LivePlayer& player, double game_time,
                           bool is_observed) {
    const auto known = tracker.find(player.place);
    const auto changed_at = is_observed && known != tracker.end() ? known->second.changed_at : std::nullopt;
    std::optional<std::int64_t> ago;
    // A game time before the change gives 0, not a negative age.
    if (changed_at) ago = rounded_i64(std::floor(std::max(game_time - *changed_at, 0.0)));
    return Json::object({{"source", "observed_inventory_item_id_change"},
                         {"lastChangedAtGameTime", changed_at},
                         {"secondsSinceChange", ago},
                         {"recallConfirmed", false},
                         {"purchaseConfirmed", false},
                         {"grantsActionPermission", false}});
}

}
