#pragma once
#include <cstdint>
#include <string_view>
#include "base/game/live_match.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// What to buy next, by the match's item plan: see draft::build_purchase_context_for
LiveAnswer answer_next_item(const Json& purchase, std::string_view locale);
// Whether the player can afford this item, with what he has of its parts; with its whole price where he asks for that
struct ItemWanted {
    std::uint64_t id = 0;
    std::uint64_t count = 1;  // "can I buy two control wards?"
    bool asks_price = false;
};
LiveAnswer answer_item_price(const LiveMatch& match, const ItemWanted& item, std::string_view locale);
std::int64_t rest_of_price(const LiveMatch& match, std::uint64_t item);  // with the parts that he has
inline constexpr std::uint64_t plain_boots = 1001;
bool means_item(std::uint64_t asked, std::uint64_t item);  // who says "boots" means any pair
bool has_item(const LiveMatch& match, std::uint64_t item);
// The great item of which he has paid the most, and more than half; none where he has begun nothing
struct BegunItem {
    std::string_view name;
    std::int64_t missing = 0;  // of his gold; 0 where he can finish it now
};
std::optional<BegunItem> item_to_finish(const LiveMatch& match, std::string_view locale);
std::int64_t gold_missing(const Json& purchase);  // for it; 0 also where that isn't known

// Whether to sell something: not before its place is needed
LiveAnswer answer_selling(const LiveMatch& match, std::string_view locale);
LiveAnswer answer_sale_price(const LiveMatch& match, std::uint64_t item, std::string_view locale);
LiveAnswer answer_elixir(const LiveMatch& match, std::string_view locale);  // which, and for how much

// Whether armor or magic resistance helps more against all of these enemies
LiveAnswer answer_resistance(const LiveMatch& match, std::string_view locale);

}
