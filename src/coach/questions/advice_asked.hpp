#pragma once
#include "base/core/json.hpp"
#include "coach/questions/said.hpp"

namespace tarnivel::coach {

// A plan for what he asks to do about somebody or something that he names: "Rell engages, do I follow?", "should I farm
// until 16?" (resources/game/map_questions.json, advice_questions.json). What asks nothing of the kind stays as it was
// understood.
Json plan_with_advice(const Said& said, Json plan);

}
