#pragma once
#include <string>
#include "services/bridge/service_context.hpp"

namespace tarnivel::telemetry {

// Notes which matches gave material for training decisions.
void start_training_coverage_ledger(const bridge::ServiceContext& context);

// Follows each report of a phase by the League client.
void observe_training_coverage(const bridge::ServiceContext& context, const std::string& phase);

}
