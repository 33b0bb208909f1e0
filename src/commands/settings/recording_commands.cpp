/*
 * Connects the recording commands with the recording runtime that the application manages. Each
 * command looks the runtime up anew and fails with one common code if there is none; the storage
 * commands also pass on the id of the session in progress.
 */
#include "commands/settings/recording_commands.hpp"
#include "services/recording/recording.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/recording/storage/maintenance.hpp"
#include "services/recording/storage/storage_report.hpp"

namespace tarnivel::commands {

namespace {

Result<recording::RecordingRuntime*> recording_runtime(Application& application) {
    // The application keeps ownership; the pointer is only borrowed for the call.
    auto* runtime = application.managed().find<recording::RecordingRuntime>();
    if (!runtime) return fail("recording_runtime_unavailable");
    return runtime;
}

// The one that is being recorded; empty when none is.
Result<std::string> active_session(Application& application) {
    auto* runtime = TRY(recording_runtime(application));
    // Asked once and kept, so the test and the id below come from the same answer even if
    // recording stops in between.
    const auto session = runtime->recorder().session();
    return session ? session->id : "";
}

}

void add_recording_commands(CommandRegistry& registry) {
    registry.add("recording_get_state", [](CommandCall& call) -> Result<Json> {
        const auto* runtime = TRY(recording_runtime(call.application));
        return runtime->state_payload();
    });
    registry.add("recording_get_storage_stats", [](CommandCall& call) -> Result<Json> {
        return recording::build_recording_storage_policy(TRY(active_session(call.application)));
    });
    registry.add("recording_cleanup_storage", [](CommandCall& call) -> Result<Json> {
        // An empty id is a normal case and means that nothing is being recorded. A missing runtime
        // is an error and ends the command before any maintenance runs.
        return recording::run_storage_maintenance(call["payload"], TRY(active_session(call.application)));
    });
}

}
