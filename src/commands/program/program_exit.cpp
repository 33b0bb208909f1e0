/*
 * Ends the program once, in a fixed order: diagnostics, recording, windows, then the sidecar. A
 * request must win claim() before it logs and starts the task that runs these steps and finally
 * calls exit. An installer hand-over uses claim() and run_orderly_exit directly, without that last
 * call. The two atomic flags are the only state: one says that an exit is under way, the other
 * that a new start should follow.
 */
#include "commands/program/program_exit.hpp"
#include "base/core/failures.hpp"
#include "base/core/log.hpp"
#include "services/diagnostics/checkpoints.hpp"
#include "services/diagnostics/health_session.hpp"
#include "services/recording/recording.hpp"
#include "services/sidecar/sidecar_manager.hpp"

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
    // Set before the task starts, so it already holds when the application exits.
    restarts_ = true;
    leave(reason);
}

void ProgramExit::end_and_start_again() {
    restarts_ = true;
    application_.exit(0);
}

void ProgramExit::leave(std::string_view reason) {
    // The reason is copied, because the caller's text may be gone by the time the task runs.
    tasks_.start("program exit", [this, reason = std::string(reason)](Scope& scope) {
        // Runs when the task's body is left, even by an exception, so the program ends whatever
        // the steps did.
        const AtExit end([&] { application_.exit(0); });
        run_orderly_exit(scope, reason);
    });
}

void ProgramExit::run_orderly_exit(const Scope& scope, std::string_view reason) {
    // Catches and reports what a step throws, so that the next one still gets its turn.
    const auto step = [](std::string_view name, const std::function<void()>& act) {
        try {
            act();
        } catch (...) {
            report_current_failure(fmt::format("program exit: {}", name));
        }
    };
    step("diagnostics", [&] {
        const ManagedObjects& managed = application_.managed();
        // The clean mark is set before the recording step, which may take many seconds.
        if (auto* health = managed.find<diagnostics::HealthSession>()) health->mark_clean_exit();
        if (auto* checkpoints = managed.find<diagnostics::CheckpointWriter>())
            checkpoints->request(scope, diagnostics::CheckpointWriter::Request::last);
    });
    step("recording", [&] { finish_recording(scope, reason); });
    step("windows", [&] { close_windows(); });
    step("sidecar", [&] {
        if (auto* sidecar = application_.managed().find<sidecar::SidecarManager>()) sidecar->shut_down(scope, reason);
    });
}

void ProgramExit::finish_recording(const Scope& scope, std::string_view reason) {
    auto* recording = application_.managed().find<recording::RecordingRuntime>();
    if (!recording) return;
    // Waits at most 20 seconds. A timeout or failure is only logged and the exit goes on.
    const auto ended = recording->shut_down(scope.within(20s), reason);
    if (ended) return;
    if (ended.error().cause() == timed_out)
        log::warn(target, "recording: shutdown finalize timed out", {{"reason", reason}});
    else
        log::warn(target, "recording: shutdown finalize failed", {{"err", ended.error().text()}, {"reason", reason}});
}

void ProgramExit::close_windows() {
    for (const WebWindow& window : application_.windows()) {
        if (window.label() == "launcher") continue;
        if (window.label() == "main") {
            // Hidden instead of destroyed, so the main window still exists while the sidecar shuts
            // down.
            static_cast<void>(window.hide());
        } else if (auto closed = window.destroy(); !closed) {
            log::warn(target, "window: auxiliary window close failed during app exit",
                      {{"label", window.label()}, {"err", closed.error().text()}});
        }
    }
}

}
