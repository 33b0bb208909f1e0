#include "services/telemetry/telemetry_runtimes.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::telemetry {

void start_game_telemetry_upload(const bridge::ServiceContext&) { missing<"telemetry: upload of matches">(); }
void start_training_coverage_ledger(const bridge::ServiceContext&) { missing<"telemetry: training coverage">(); }

}
