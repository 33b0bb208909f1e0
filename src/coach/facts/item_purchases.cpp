#include "coach/facts/item_purchases.hpp"
#include <algorithm>
#include "coach/facts/item_prices.hpp"

namespace tarnivel::coach {

ItemPurchases::Look ItemPurchases::look_at(const LivePlayer& player, double game_time) {
    constexpr double start_of_match = 120, longest = 300;
    const auto [found, is_new] =
        players_.try_emplace(player.id.empty() ? fmt::format("slot:{}", player.place) : player.id);
    Player& known = found->second;
    if (is_new && game_time <= start_of_match) known.bought_at = game_time;

    const auto value = tagged_items_value(player);
    if (!value) {
        if (known.value) known.bought_at.reset();
        known.value.reset();
        known.seen_from.reset();
        return {};
    }
    if (known.value && *value > *known.value) known.bought_at = game_time;
    known.value = value;
    if (!known.seen_from) known.seen_from = game_time;
    if (known.bought_at) return {value, std::clamp(game_time - *known.bought_at, 0.0, longest)};
    return {value, game_time - *known.seen_from >= longest ? std::optional(longest) : std::nullopt};
}

}
