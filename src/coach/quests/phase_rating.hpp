#pragma once
#include "base/core/json.hpp"

namespace tarnivel::coach {

// How a phase of the match went by its tasks: "quest_phase_rating_v1"; null when there is nothing to rate. Tasks that
// only guide aren't counted.
Json build_quest_phase_rating(const Json& quest_state);

}
