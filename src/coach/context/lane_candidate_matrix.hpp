#pragma once
#include "base/core/json.hpp"

namespace tarnivel::coach {

// "jungle_lane_candidate_matrix_v1" rates the lanes as targets for the jungler. The backend puts it into its plans and
// profiles at any depth; none where there is none.
const Json* lane_candidate_matrix(const Json& document);

}
