#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::telemetry {

// Sends what the user has agreed to share of finished matches.
void start_game_telemetry_upload(const bridge::ServiceContext& context);

// Notes which matches gave material for training decisions.
void start_training_coverage_ledger(const bridge::ServiceContext& context);

}
