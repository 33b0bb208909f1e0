#pragma once
#include <cstdint>
#include <string_view>
#include "base/game/live_match.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// What to buy next, by the match's item plan: see draft::build_purchase_context_for
LiveAnswer answer_next_item(const Json& purchase, std::string_view locale);
// Whether the player can afford this item, with what he has of its parts; with its whole price where he asks for that
LiveAnswer answer_item_price(const LiveMatch& match, std::uint64_t item, std::string_view locale,
                             bool asks_price = false);
// A great one that lacks less than half, and no more than his gold; empty for none
std::string_view item_to_finish(const LiveMatch& match, std::string_view locale);
std::int64_t gold_missing(const Json& purchase);  // for it; 0 also where that isn't known

// Whether to sell something: not before its place is needed
LiveAnswer answer_selling(const LiveMatch& match, std::string_view locale);
LiveAnswer answer_elixir(const LiveMatch& match, std::string_view locale);  // which, and for how much

// Whether armor or magic resistance helps more against these enemies, or against the one whom he names
LiveAnswer answer_resistance(const LiveMatch& match, const LivePlayer* named, std::string_view locale);

}
