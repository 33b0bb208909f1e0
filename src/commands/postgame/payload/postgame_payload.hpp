#pragma once
#include "base/core/result.hpp"
#include "commands/postgame/payload/authority.hpp"

namespace tarnivel::commands {

// The document that a review of a finished match is made from: who is reviewed, the players, what happened, and what
// the official data says. Needs the match's context only if there is one; else it is made from the detail. Fails when
// it isn't sure which of the ten players is reviewed. The known statistics are those that are stored with the match.
Result<Json> postgame_payload(const OfficialMatch& match, const Json& match_context, const Json& known_statistics);

// Both roles, the match's and the player's, are sure enough to judge him by.
bool focus_role_usable(const Json& match_context);

}
