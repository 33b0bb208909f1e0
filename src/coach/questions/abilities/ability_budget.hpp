#pragma once
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

struct AbilityAnswer {
    std::string voice_line, caption;
    Json facts;
};
// What the player's abilities do to an enemy ("combat_budget"), or what they cost ("mana_budget"), by the game's own
// figures. What can't be reckoned is named. The player is his entry among all players.
AbilityAnswer reckon_abilities(const Json& plan, const Json& snapshot, const Json& player, const Json& session,
                               std::string_view locale);

}
