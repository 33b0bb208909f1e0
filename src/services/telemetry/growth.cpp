/*
 * The three entry points for growth, which leave their arguments unused and pass a label to
 * `missing`.
 */
#include "services/telemetry/growth.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::telemetry {

void update_growth_observations(const bridge::ServiceContext&, const Json&) { missing<"telemetry: growth">(); }
bool growth_wants_snapshot(const bridge::ServiceContext&) { return missing<"telemetry: growth", bool>(); }
void sync_growth_events(const bridge::ServiceContext&, const GrowthObservation&) { missing<"telemetry: growth">(); }

}
