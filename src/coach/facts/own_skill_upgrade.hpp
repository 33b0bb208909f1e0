#pragma once
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Whether the player has a skill point to spend, and on what most players would: "own_skill_upgrade_v1", null without
// one. The context is a coach reference, the player his entry among all players. The usual order comes from the record
// of the opening, "opening_advisor_v1".
Json own_skill_upgrade(const Json& context, const Json& active_player, const Json& player, const Json& opening,
                       const Json& game_version);

}
