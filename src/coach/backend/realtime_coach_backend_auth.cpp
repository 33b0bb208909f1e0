/*
 * Takes the runtime's auth token from the settings and turns its absence into a named error.
 */
#include "coach/backend/realtime_coach_backend_auth.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

Result<std::string> resolve_backend_bearer_token(const settings::Settings& settings) {
    auto token = settings::runtime_auth_token(settings);
    if (!token) return fail("missing_auth_token");
    return *std::move(token);
}

}
