#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "coach/questions/said.hpp"

namespace tarnivel::coach {

// The first of these questions of which he says all that it takes. Some take the place of certain others alone,
// "not_question" or "scoreboard health", whether or not these are open to it. "Anything" that is open has no purchases,
// and the time of a great monster besides.
Json question_among(const Json& questions, const Said& said, const Json& known, bool is_open);

// Whose side he speaks of, where the plan has none; else the usual one
void add_side(Json& plan, const Json& usual, const Said& said);

}
