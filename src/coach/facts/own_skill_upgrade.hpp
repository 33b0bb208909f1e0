#pragma once
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// Whether the player has a skill point to spend, and on what most players would: "own_skill_upgrade_v1", null without
// one. The context is a coach reference. The usual order comes from the record of the opening, "opening_advisor_v1".
Json own_skill_upgrade(const Json& context, const LiveMatch& match, const Json& opening, const Json& game_version);

}
