/*
 * Dates each player's last purchase by the rise of their items' worth from one call to the next,
 * and answers with the seconds since then. It relies on calls in order of game time.
 */
#include "coach/facts/item_purchases.hpp"
#include <algorithm>

namespace tarnivel::coach {

std::optional<double> ItemPurchases::since_purchase(const LivePlayer& player, std::optional<std::int64_t> worth,
                                                    double game_time) {
    constexpr double start_of_match = 120, longest = 300;
    const auto [found, is_new] =
        players_.try_emplace(player.id.empty() ? fmt::format("slot:{}", player.place) : player.id);
    Player& known = found->second;
    if (is_new && game_time <= start_of_match) known.bought_at = game_time;

    if (!worth) {
        // A gap in the known worth may hide a purchase, so the old date no longer counts. One set
        // at the start, before any worth was known, stays.
        if (known.worth) known.bought_at.reset();
        known.worth.reset();
        known.seen_from.reset();
        return {};
    }
    if (known.worth && *worth > *known.worth) known.bought_at = game_time;
    known.worth = worth;
    if (!known.seen_from) known.seen_from = game_time;
    if (known.bought_at) return std::clamp(game_time - *known.bought_at, 0.0, longest);
    // Without a date, 300 seconds of unbroken sight suffice: followed from 400 on, the answer is
    // empty until 700, then 300.
    return game_time - *known.seen_from >= longest ? std::optional(longest) : std::nullopt;
}

}
