#pragma once
#include <string>
#include "base/core/json.hpp"
#include "platform/net/http.hpp"

namespace tarnivel::draft {

// Whom a plan is for, and who makes it
struct BuildPlanClient {
    std::string token, api_base;
    std::string session_key;  // another one for another user, match or backend
};

// The backend's plan for the match as the body tells it, within five seconds. Fails with "auth_required",
// "request_rejected", "backend_unavailable", "backend_timeout" or "invalid_plan_response".
Result<Json> request_build_plan(const Scope& scope, HttpClient& http, const BuildPlanClient& client, Json body);

}
