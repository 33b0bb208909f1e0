#include "services/sidecar/sightings.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::sidecar {

bool accept_minimap_sighting(SidecarRuntimeState&, Json, std::uint64_t) {
    return missing<"sidecar: sightings on the minimap", bool>();
}

}
