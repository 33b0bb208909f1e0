#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "coach/context/tick_view.hpp"

// What the opponents carry, as far as the scoreboard tells it.
namespace tarnivel::coach {

inline constexpr std::uint64_t control_ward = 2055;

using ItemCounts = std::map<std::uint64_t, std::uint64_t>;              // by the items' ids
std::optional<ItemCounts> enemy_item_counts(const LivePlayer& player);  // none when one of them can't be read

struct OpponentItems {
    std::string champion;
    std::string_view lane;  // empty when it isn't known
    ItemCounts items;
};
// Without those whose items can't be read, or whose champion two of them seem to play; none when the player can't be
// found among the ten.
std::optional<std::vector<OpponentItems>> opponents_with_items(const LiveMatch& match);

// Whether a match is one in which opponents are followed: they have lanes, and time for them
bool opponents_can_be_followed(const TickView& tick);

}
