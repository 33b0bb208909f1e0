/*
 * Builds the JSON report on the running program: connection to the client, runtime environment,
 * sign-in mode, sidecar, quest health, recording and a set of diagnostic snapshots. The
 * environment and sign-in parts are first written as JSON text and parsed back into values.
 * Snapshots are added last, each under the name of its area. The caller hands in the recording
 * state, so it can show the same one elsewhere.
 */
#include "commands/program/program_state.hpp"
#include "commands/program/quest_health.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/diagnostics/snapshots.hpp"
#include "services/lcu/detector_status.hpp"
#include "services/settings/release_channel.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::commands {

namespace {

// The text is parsed back so that the snapshot areas can be set beside the written fields. Text
// that can't be parsed gives a null record to start from.
Json environment(const settings::Settings& settings, const diagnostics::Snapshots& snapshots) {
    JsonWriter writer;
    write_runtime_environment_info(writer.object(), settings::runtime_environment(resolve_api_base_url(settings)));
    Json record = parse_json(writer.end().text()).value_or(Json());
    for (const char* area : {"webview2", "crashDumps", "gameWindowProcessTimeline", "overlayTransparency"})
        record.set(area, snapshots.take(area));
    return record;
}

// Falls back to null if the written text can't be parsed.
Json sign_in(const settings::Settings& settings) {
    JsonWriter writer;
    settings::runtime_auth_mode(settings).write(writer);
    return parse_json(writer.text()).value_or(Json());
}

}

Json program_state(Application& application, Json recording) {
    const ManagedObjects& managed = application.managed();
    const auto& settings = managed.get<settings::Settings>();
    const auto& bridge = managed.get<bridge::BridgeState>();
    const auto& snapshots = managed.get<diagnostics::Snapshots>();
    const auto* sidecar = managed.find<sidecar::SidecarManager>();
    // A status without a connected field, or with one that isn't a boolean, counts as
    // disconnected.
    const bool is_connected = lcu::lcu_detector_status(bridge)["connected"].as_bool() == true;
    // Decides ws_status before is_connected does: an available transport gives running. Without
    // it, a connected client gives retrying, and no client gives idle.
    const bool hears_client = bridge::lcu_transport_status(bridge).available;

    Json state = Json::object({{"success", true},
                               {"clientLogUploadVersion", 1},
                               {"lcu_status", is_connected ? "connected" : "disconnected"},
                               {"ws_status", hears_client   ? "running"
                                             : is_connected ? "retrying"
                                                            : "idle"},
                               {"runtime", environment(settings, snapshots)},
                               {"runtimeAuth", sign_in(settings)},
                               {"ostrel", sidecar ? sidecar->status_payload() : Json()},
                               {"questHealthSummary", quest_health_summary(bridge)},
                               {"recording", std::move(recording)}});
    // These areas stand at the top level of the report, unlike the four that environment puts
    // under runtime.
    for (const char* area : {"mayhemCaptureDiagnostics", "mayhemOcrTimeline", "lcuConnectionTimeline",
                             "postgameGenerationTimeline", "mayhemDeliveryTimeline", "rendererDiagnosticLimiter"})
        state.set(area, snapshots.take(area));
    return state;
}

}
