#include "coach/facts/inventory_changes.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/numbers.hpp"
#include "coach/facts/skills.hpp"

namespace tarnivel::coach {

void update_inventory_changes(InventoryChangeTracker& tracker, const MatchRoster& roster, double game_time,
                              bool is_continuous) {
    if (!is_continuous) tracker.clear();
    std::erase_if(tracker, [&](const auto& entry) { return !roster.by_key(entry.first); });
    for (const MatchRoster::Player& player : roster.players()) {
        if (!player.key) continue;
        auto items = player_item_ids(*player.record);
        if (!items) {
            tracker.erase(*player.key);
            continue;
        }
        const auto [known, is_new] = tracker.try_emplace(*player.key);
        if (!is_new && known->second.item_ids != *items) known->second.changed_at = game_time;
        known->second.item_ids = std::move(*items);
    }
}

Json inventory_change_json(const InventoryChangeTracker& tracker, std::string_view player_key, double game_time,
                           bool is_observed) {
    const auto known = tracker.find(player_key);
    const auto changed_at = is_observed && known != tracker.end() ? known->second.changed_at : std::nullopt;
    std::optional<std::int64_t> ago;
    if (changed_at) ago = rounded_i64(std::floor(std::max(game_time - *changed_at, 0.0)));
    return Json::object({{"source", "observed_inventory_item_id_change"},
                         {"lastChangedAtGameTime", changed_at},
                         {"secondsSinceChange", ago},
                         {"recallConfirmed", false},
                         {"purchaseConfirmed", false},
                         {"grantsActionPermission", false}});
}

}
