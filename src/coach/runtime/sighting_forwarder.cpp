#include "coach/runtime/sighting_forwarder.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

bool forward_sidecar_sightings(const CoachServices&, GuardedLiveState&) {
    return missing<"coach: sightings between ticks", bool>();
}

}
