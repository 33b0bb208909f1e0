#pragma once
#include "base/core/json.hpp"
#include "base/game/live_match.hpp"
#include "coach/questions/said.hpp"

// What the player says himself of the match holds, whatever the game told a moment ago: "I'm low", "with 300 hp",
// "没蓝了", "if Nilah is dead".
namespace tarnivel::coach {

// As the plan's "said": his "health", or "healthShare" where he says no number, "hasNoMana", and who is "dead"
void add_said_state(Json& plan, const Said& said);

// The match and its facts as he says they are
void take_said_state(const Json& plan, LiveMatch& match, Json& match_facts);

// Whether he calls himself too weak to fight
bool says_he_is_weak(const Json& plan, const LiveMatch& match);

}
