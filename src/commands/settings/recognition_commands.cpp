/*
 * Registers commands that report on the parts of the program that watch the game, and one that
 * acknowledges the fullscreen notice. The report gathers the state of several services from the
 * application, each of which may be absent; the other commands hand over to the mayhem service
 * with the shared context.
 */
#include "commands/settings/recognition_commands.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/diagnostics/snapshots.hpp"
#include "services/mayhem/fullscreen_notice.hpp"
#include "services/mayhem/recognition_status.hpp"
#include "services/recording/recording.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::commands {

namespace {

Json build_runtime_diagnostics(Application& application) {
    // find gives a null pointer for a service that is not registered. Its member in the report is
    // then null and the others are still filled, so a report can be had from a program that is
    // only partly running.
    const auto* sidecar = application.managed().find<sidecar::SidecarManager>();
    const auto* snapshots = application.managed().find<diagnostics::Snapshots>();
    const auto* recording = application.managed().find<recording::RecordingRuntime>();
    return Json::object({{"mayhemCaptureDiagnostics", snapshots ? snapshots->take("mayhemCaptureDiagnostics") : Json()},
                         {"runtime", "WebKitGTK"},
                         {"version", program_version},
                         {"ostrel", sidecar ? sidecar->status_payload() : Json()},
                         {"recording", recording ? recording->state_payload() : Json()}});
}

}

// The handlers run long after this function has returned, so they keep their own copy of the
// context.
void add_recognition_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("settings_get_runtime_diagnostics",
                 [](CommandCall& call) -> Result<Json> { return build_runtime_diagnostics(call.application); });
    registry.add("settings_get_mayhem_ocr_status",
                 [context](CommandCall&) -> Result<Json> { return mayhem::mayhem_ocr_status(context); });
    registry.add("settings_ack_mayhem_fullscreen_notice", [context](CommandCall& call) -> Result<Json> {
        const Json& payload = call["payload"];
        // Missing or mistyped members become an empty kind and time 0, and only a real true
        // suppresses the notice.
        return mayhem::acknowledge_fullscreen_notice(context.settings,
                                                     {.kind = payload["kind"].as_text().value_or(""),
                                                      .blocked_at_ms = payload["blockedAtMs"].as_u64().value_or(0),
                                                      .suppress = payload["suppress"].as_bool() == true});
    });
}

}
