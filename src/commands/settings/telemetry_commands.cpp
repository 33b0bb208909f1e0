#include "commands/settings/telemetry_commands.hpp"
#include "services/telemetry/calibration/status_calibration.hpp"
#include "services/telemetry/game_telemetry.hpp"
#include "services/telemetry/telemetry_requests.hpp"

namespace tarnivel::commands {

namespace {

Result<Json> answer_telemetry_request(const CommandCall& call) {
    if (auto sound = telemetry::check_telemetry_request(call["request"]); !sound)
        return fail("invalid args `request` for command `runtime_game_telemetry`: " + sound.error().message());
    auto* telemetry = call.application.managed().find<telemetry::GameTelemetry>();
    if (!telemetry || call.window.label() != "main") return fail(std::string(telemetry::unavailable));
    return telemetry->answer(call.scope, call["request"]);
}

Result<Json> answer_calibration_request(const CommandCall& call) {
    auto* calibration = call.application.managed().find<telemetry::StatusCalibration>();
    if (!calibration || call.window.label() != "main") return fail("calibration_unavailable");
    return calibration->answer(call.scope, call["request"]);
}

}

void add_telemetry_commands(CommandRegistry& registry) {
    registry.add("runtime_game_telemetry", answer_telemetry_request);
    registry.add("runtime_status_calibration", answer_calibration_request);
}

}
