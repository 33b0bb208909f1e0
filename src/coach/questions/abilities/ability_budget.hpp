#pragma once
#include <string>
#include <string_view>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

struct AbilityAnswer {
    std::string voice_line, caption;
    Json facts;
};
// What the player's abilities do to an enemy ("combat_budget"), or what they cost ("mana_budget"), by the game's own
// figures. What can't be reckoned is named.
AbilityAnswer reckon_abilities(const Json& plan, const LiveMatch& match, std::string_view locale);

}
