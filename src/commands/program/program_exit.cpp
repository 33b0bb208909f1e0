#include "commands/program/program_exit.hpp"
#include "base/core/log.hpp"
#include "services/diagnostics/checkpoints.hpp"
#include "services/diagnostics/health_telemetry.hpp"
#include "services/recording/recording.hpp"
#include "services/sidecar/ostrel.hpp"

namespace tarnivel::commands {

static constexpr log::Target target{"tarnivel_app_lib::commands::window"};

void ProgramExit::request_app_exit(std::string_view reason) {
    if (!claim()) return;
    log::info(target, "window: full application exit requested", {{"reason", reason}});
    leave(reason);
}

void ProgramExit::request_full_restart(std::string_view reason) {
    if (!claim()) return;
    log::info(target, "window: full application restart requested", {{"reason", reason}});
    restarts_ = true;
    leave(reason);
}

void ProgramExit::leave(std::string_view reason) {
    tasks_.start("program exit", [this, reason = std::string(reason)](Scope& scope) {
        run_orderly_exit(scope, reason);
        application_.exit(0);
    });
}

void ProgramExit::run_orderly_exit(const Scope& scope, std::string_view reason) {
    diagnostics::mark_session_clean_exit();
    static_cast<void>(diagnostics::request_checkpoint_write(scope.within(1500ms), true));

    if (auto* recording = application_.managed().find<recording::RecordingRuntime>())
        if (auto ended = recording->shut_down(scope.within(20s), reason); !ended) {
            if (ended.error().cause() == timed_out)
                log::warn(target, "recording: shutdown finalize timed out", {{"reason", reason}});
            else
                log::warn(target, "recording: shutdown finalize failed",
                          {{"err", ended.error().text()}, {"reason", reason}});
        }

    for (const WebWindow& window : application_.windows()) {
        if (window.label() == "launcher") continue;
        if (window.label() == "main") {
            static_cast<void>(window.hide());
        } else if (auto closed = window.destroy(); !closed) {
            log::warn(target, "window: auxiliary window close failed during app exit",
                      {{"label", window.label()}, {"err", closed.error().text()}});
        }
    }
    if (auto* sidecar = application_.managed().find<sidecar::SidecarManager>()) sidecar->shut_down(scope, reason);
}

}
