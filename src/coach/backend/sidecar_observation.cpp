#include "coach/backend/sidecar_observation.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json fetch_ostrel_observation(const CoachServices&, std::string_view, const Json&) {
    return missing<"backend: the sidecar's observation", Json>();
}

Json current_ostrel_frame(const CoachServices&) { return missing<"backend: the sidecar's observation", Json>(); }

Json ostrel_payload_block(const CoachServices&) { return missing<"backend: state of the sidecar", Json>(); }

}
