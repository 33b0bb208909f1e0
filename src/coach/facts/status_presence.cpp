#include "coach/facts/status_presence.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json evaluate_status_presence(OverlapPresenceMemory&, const Json&, const Json&, std::string_view, std::uint64_t) {
    return missing<"guidance: allies under one another on the minimap", Json>();
}

Json evaluate_status_occlusion(SelfOcclusionMemory&, const Json&, const Json&, std::string_view, std::uint64_t) {
    return missing<"guidance: the player's own icon under others", Json>();
}

}
