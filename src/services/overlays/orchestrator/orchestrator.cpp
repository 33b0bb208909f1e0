/*
 * Keeps the overlay windows going on two tasks that share one Orchestrator. The first makes the
 * main overlay early, then repeats an OrchestratorPass, waiting between passes by game phase, and
 * clears up after a match. The second runs the exit guard on its own beat, so a failing or slow
 * pass doesn't hold it up. Both work on the same windows and bridge, and the shared pointer in
 * each task keeps them alive.
 */
#include "services/overlays/orchestrator/orchestrator.hpp"
#include "base/core/failures.hpp"
#include "base/core/log.hpp"
#include "platform/system/speech.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/match_beat.hpp"
#include "services/overlays/content/build_overlay.hpp"
#include "services/overlays/content/build_preferences.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_pages.hpp"
#include "services/overlays/orchestrator/exit_guard.hpp"
#include "services/overlays/orchestrator/lifecycle_guard.hpp"
#include "services/overlays/orchestrator/orchestrator_pass.hpp"
#include "services/overlays/orchestrator/overlay_windows.hpp"
#include "services/overlays/orchestrator/spent_windows.hpp"
#include "services/overlays/places/panel_rects.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target target{"tarnivel_app_lib::overlays::orchestrator"};
// In order: the longest wait between passes from the draft on, the beat of the exit guard, and the
// pause before the passes begin anew after an exception.
constexpr Duration between_passes = 100ms, between_guards = 500ms, after_failure = 2s;

// The overlays' own task. It never ends before the program does: after a failure it begins anew.
class Orchestrator {
public:
    explicit Orchestrator(const bridge::ServiceContext& context)
        : context_(context), windows_(context), workspace_(context.bridge.clock()), panics_(context.bridge.clock()) {}

    Workspace& workspace() { return workspace_; }

    void run(const Scope& scope) {
        precreate_main_overlay();
        while (!scope.stopping()) {
            try {
                // Comes back normally only when the scope is stopping; an exception lands below,
                // is reported, and after the pause the loop calls it again.
                run_passes(scope);
            } catch (...) {
                panics_.report_orchestrator_panic(panic_payload_text(std::current_exception()));
                static_cast<void>(scope.sleep(after_failure));
            }
        }
    }

    void guard(const Scope& scope) {
        bridge::MatchBeat beat(context_.bridge, between_guards);
        while (beat.wait(scope)) {
            try {
                run_exit_guard_pass(windows_, context_.bridge);
            } catch (...) {
                // Whatever has stopped the overlays themselves must not stop it too.
                report_current_failure("overlay exit guard");
            }
        }
    }

private:
    void run_passes(const Scope& scope) {
        const ManagedObjects& managed = context_.application.managed();
        // The pass is local, so a restart after a failure also forgets what the previous pass saw
        // and which scene it was in. The build overlay is looked up with find, and the pass checks
        // that pointer for null before using it.
        OrchestratorPass pass({windows_, context_.bridge, context_.settings, managed.get<WindowMemoryStore>(),
                               workspace_, managed.get<DraftPanelProjectionStore>(), managed.get<BuildPreferences>(),
                               managed.find<BuildOverlay>()});
        SpentWindows spent(windows_, scope.clock());
        bridge::MatchBeat lobby(context_.bridge, {}, 1s);  // the card about the last match may come up there
        while (!scope.stopping()) {
            // Before the draft the slower lobby beat is enough. Later the scoreboard key's
            // notification ends the wait early, so a key pressed 20 ms into the 100 ms gets its
            // pass then, not 80 ms later.
            if (is_before_draft(bridge::current_gameflow_phase(context_.bridge)))
                lobby.wait(scope);
            else
                static_cast<void>(context_.bridge.scoreboard_key_notify.wait(scope.within(between_passes)));
            // The wait may have ended because of the stop; no further pass should touch the
            // windows then.
            if (scope.stopping()) return;
            pass.run();
            // The phase is read again, as it may have changed during the pass. Once the windows of
            // a match have been ended, the main overlay is made anew for the next one.
            if (!spent.end_after_match(bridge::current_gameflow_phase(context_.bridge))) continue;
            forget_voices();
            precreate_main_overlay();
        }
    }

    // Its page takes a while to load, so it does that before the first match.
    void precreate_main_overlay() {
        // Makes repeated calls harmless: a window that exists, hidden or shown, is left as it is.
        if (windows_.overlay_visibility_state(main_overlay) != OverlayDesktop::Visibility::missing) return;
        const GamePhase phase = bridge::current_gameflow_phase(context_.bridge);
        const LogicalRect area = game_monitor_work_area(context_.bridge, windows_.monitors());
        const LogicalRect rect =
            windows_.initial_overlay_rect(main_overlay, phase).value_or(default_overlay_panel_rect(area, main_overlay));
        // A failure is only logged. The window stays missing, so a later call tries again.
        if (auto made = windows_.create_overlay_window(main_overlay, *overlay_window_url(main_overlay), rect); !made)
            return log::warn(target, "orchestrator: overlay precreate failed",
                             {{"label", main_overlay}, {"e", made.error().text()}});
        log::info(target, "orchestrator: overlay precreated hidden",
                  {{"label", main_overlay}, {"phase", game_phase_label(phase)}});
    }

    const bridge::ServiceContext context_;
    OverlayWindows windows_;
    Workspace workspace_;
    PanicReports panics_;
};

}

void start_overlay_windows(const bridge::ServiceContext& context) {
    auto orchestrator = std::make_shared<Orchestrator>(context);
    ManagedObjects& managed = context.application.managed();
    // Without this return a second pair of tasks would work on the same windows.
    if (!managed.manage(orchestrator)) return;  // the main window was shown once more
    // Lent before the tasks start, so the workspace can be found by the time the first pass runs.
    managed.lend(orchestrator->workspace());
    context.tasks.start("overlay orchestrator", [orchestrator](Scope& scope) { orchestrator->run(scope); });
    context.tasks.start("overlay-exit-guard", [orchestrator](Scope& scope) { orchestrator->guard(scope); });
}

}
