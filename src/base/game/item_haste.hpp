#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// How much sooner abilities are ready again with an item.
namespace tarnivel {

std::optional<std::string_view> item_haste_catalog_version();  // of the game

// {all: of every ability, ult: besides of the ultimate, normal: of the others, spell: of summoner spells}. What is
// missing is none; null for an item that isn't known.
const Json& item_ability_haste(std::uint64_t item_id);

}
