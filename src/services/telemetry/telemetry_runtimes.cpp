/*
 * Both training coverage entry points pass one and the same label to missing and leave their
 * arguments unused.
 */
#include "services/telemetry/telemetry_runtimes.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::telemetry {

void start_training_coverage_ledger(const bridge::ServiceContext&) { missing<"telemetry: training coverage">(); }

void observe_training_coverage(const bridge::ServiceContext&, const std::string&) {
    missing<"telemetry: training coverage">();
}

}
