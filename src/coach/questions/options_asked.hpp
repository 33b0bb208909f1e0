#pragma once
#include "base/core/json.hpp"
#include "coach/questions/said.hpp"

namespace tarnivel::coach {

// "Grubs or drake?", "stay bot or help top?": the plan with what he chooses between as `options`, each a plan of its
// own, the first of which it is itself; as it was where he chooses between nothing that the coach can weigh.
Json plan_with_options(const Said& said, Json plan);

}
