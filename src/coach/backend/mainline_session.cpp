#include "coach/backend/mainline_session.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json mainline_session_context(const CoachServices&, const Json&) {
    return missing<"backend: context of the session", Json>();
}

}
