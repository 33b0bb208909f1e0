#pragma once
#include "base/game/live_match.hpp"

// Whether there is an explicit reason to go back to base and shop now. Other parts of the coach, or their data, have
// marked it, in the context or on the player's own record; nothing is concluded here.
namespace tarnivel::coach {

bool recall_local_state(MatchRole role, const LiveMatch& match, const Json& context = {});

// The player's health, mana and gold for the notice that follows; null without a reason.
Json evaluate_recall_opportunity(MatchRole role, const LiveMatch& match, const Json& context = {});

}
