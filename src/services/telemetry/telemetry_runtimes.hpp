#pragma once
#include <string>
#include "services/bridge/service_context.hpp"

namespace tarnivel::telemetry {

// Notes which matches gave material for training decisions.
void start_training_coverage_ledger(const bridge::ServiceContext& context);

// What these follow of the League client: its phases, and each report of them.
void note_growth_phase(const bridge::ServiceContext& context, const std::string& old_phase, const std::string& phase);
void observe_training_coverage(const bridge::ServiceContext& context, const std::string& phase);
void schedule_growth_sync(const bridge::ServiceContext& context);

}
