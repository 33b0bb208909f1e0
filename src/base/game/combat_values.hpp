#pragma once
#include <string_view>
#include "base/core/json.hpp"

// What fights are reckoned with, as documents that readers take members from. Champions stand under their keys in lower
// case, items and runes under their ids. What isn't known is missing.
namespace tarnivel {

// {version, champions: {"ahri": {tags, resourceType, hp, hpperlevel, …}}, items: {"3157": {ad, ap, armor, …}},
//  runes: {"8010": {name, effect}}}. Shares are parts of one. An item or a rune whose offense is "unmodeled" adds
//  damage
// that the reckoning of combos leaves out.
const Json& combat_values();

// {version, champions: {"ahri": {"Q": {mana, damage, damageStatus, reason, firstStageOnly}, …}}, ignite}, by rank.
// There is `damage` only when the cast alone decides it.
const Json& spell_catalog();

Json champion_tags_and_resource(std::string_view champion_key);  // {tags, resourceType}, each null when not known

}
