#include "coach/backend/mainline_session.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json mainline_session_context(const CoachServices&, const Json&) {
    return missing<"backend: context of the session", Json>();
}

std::optional<std::string> mainline_session_auth(const CoachServices&, const Json&) {
    return missing<"backend: identity of the session">();
}

std::string mainline_plan_key(const CoachServices&) { return missing<"backend: identity of the plan", std::string>(); }

}
