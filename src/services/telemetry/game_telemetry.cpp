/*
 * Runs the worker as a background task, and answers each request with the telemetry session of
 * that moment, or `unavailable` where there is none.
 */
#include "services/telemetry/game_telemetry.hpp"
#include "services/telemetry/telemetry_requests.hpp"

namespace tarnivel::telemetry {

void GameTelemetry::start() {
    tasks_.start("telemetry", [this](const Scope& scope) { worker_.run(scope); });
}

Result<Json> GameTelemetry::answer(const Scope& scope, const Json& request) {
    auto session = current_telemetry_session(work_.settings());
    if (!session) return fail(std::string(unavailable));
    return TelemetryRequests(work_, scope, *std::move(session)).answer(request);
}

}
