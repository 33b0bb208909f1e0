#pragma once
#include <cstddef>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// One decision of the coach in the form of the evidence bundle; its place among the others names it if it has no id.
Json runtime_decision_sample(const Json& event, std::size_t position);

}
