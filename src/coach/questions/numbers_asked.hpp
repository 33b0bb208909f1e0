#pragma once
#include "base/core/json.hpp"
#include "coach/questions/said.hpp"

namespace tarnivel::coach {

// A plan for what he asks in so many words that nothing else can be meant: "who has the most gold", "who took the last
// dragon", "when can we surrender". Which words these are stands in resources/game/plain_questions.json. What is less
// plain, and where he asks what to do, stays as it was understood.
Json plan_with_number(const Said& said, Json plan);

}
