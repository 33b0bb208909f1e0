#pragma once
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::sidecar {

// Keeps pictures of the match for checking what the sidecar reads, where the user takes part in that.
void run_auto_calibration_capture(const bridge::ServiceContext& context, const Json& snapshot,
                                  const Json& client_context);

}
