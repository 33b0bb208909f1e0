#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::reader {

// The plan for a player's question, by its likeness to known ones: {"family": "fight_assessment", "targetRef": "p7"}.
// "not_question" is what none of the families answers, or where that would be mere guesswork. `match` is the snapshot
// that the program sends with the question, `previous` the plan from which "and Ahri?" goes on; null without one.
Json read_question(std::string_view said, const Json& match, const Json& previous = {});

}
