#pragma once
#include <string>
#include "base/core/json.hpp"
#include "services/backend/service.hpp"

namespace tarnivel::draft {

// The service's plan for the match as the body tells it, within five seconds. Fails with "auth_required",
// "request_rejected", "not_offered", "backend_unavailable", "backend_timeout" or "invalid_plan_response".
Result<Json> request_build_plan(const Scope& scope, backend::Service& service, Json body);

}
