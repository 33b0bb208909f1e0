#pragma once
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Who pushes which lane, as seen on the screen, in short for the backend; null when no lane was seen.
Json build_lane_pressure_summary(const Json& observation);

}
