#include "coach/runtime/sighting_pass.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void run_sighting_pass(const CoachServices&, GuardedLiveState&, const Scope&) {
    missing<"jungle: sightings between ticks">();
}
void update_panel_sightings(const CoachServices&, GuardedLiveState&, const TickView&) {
    missing<"sidecar: sightings on panels">();
}

}
