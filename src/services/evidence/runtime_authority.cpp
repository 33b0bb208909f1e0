#include "services/evidence/runtime_authority.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::evidence {

Json build_runtime_authority_summary(const RuntimeAuthorityInput&) {
    return missing<"evidence: summary of authorities", Json>();
}

void attach_runtime_authority_frame(Json&, const Json&) { missing<"evidence: summary of authorities">(); }

}
