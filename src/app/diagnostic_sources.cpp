/*
 * Builds the set of diagnostic sections and keeps it among the managed objects, then has it
 * written down at intervals. Sections are callbacks that look up their subject when they are
 * asked, and several give null if it isn't there. connect_diagnostic_sources must run before
 * start_checkpoints, which fetches the finished set from the managed objects, adds a sampler and a
 * history section to it, and starts the writer on the task pool.
 */
#include "app/diagnostic_sources.hpp"
#include "app/diagnostic_recorders.hpp"
#include "platform/web_view/application.hpp"
#include "platform/web_view/runtime_version.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/tracker_bridge/diagnostics.hpp"
#include "services/diagnostics/checkpoints.hpp"
#include "services/diagnostics/crash_dumps.hpp"
#include "services/diagnostics/health_session.hpp"
#include "services/diagnostics/machine_watch.hpp"
#include "services/diagnostics/snapshots.hpp"
#include "services/draft/build_plan/plan_runtime.hpp"
#include "services/lcu/client_link.hpp"
#include "services/lcu/detector_status.hpp"
#include "services/mayhem/game_window_mode.hpp"
#include "services/overlays/orchestrator/runtime_snapshot.hpp"
#include "services/recording/storage/storage_report.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::app {

namespace {

// Name and version come from the linked library itself, so this section is filled whether or not a
// window exists.
Json web_view_runtime() {
    return Json::object(
        {{"available", true}, {"name", web_view_library}, {"pv", web_view_version()}, {"source", "library"}});
}

void watch_machine(diagnostics::Snapshots& snapshots, const bridge::ServiceContext& context) {
    const ManagedObjects& managed = context.application.managed();
    const bridge::BridgeState& bridge = context.bridge;
    // All three callbacks look again at each call instead of keeping a result, because the helper
    // process and the game window can come and go while the program runs.
    diagnostics::watch_machine(
        snapshots, context.application,
        {
            .sidecar_process = [&managed]() -> std::optional<std::uint32_t> {
                auto* sidecar = managed.find<sidecar::SidecarManager>();
                // No manager and a manager without a process both end as an empty optional, so the
                // reader needn't tell them apart.
                return sidecar ? sidecar->process_id() : std::nullopt;
            },
            .game_window_mode = [&bridge] { return mayhem::read_game_window_mode(bridge).transform(mayhem::name_of); },
            .game_window = [&bridge] { return bridge::visible_game_window(bridge); },
        });
}

}

// The set is filled completely before it is given to the managed objects. The pointer is moved
// away in the last line, so a new section has to be added above it.
void connect_diagnostic_sources(const bridge::ServiceContext& context) {
    ManagedObjects& managed = context.application.managed();
    auto snapshots = std::make_shared<diagnostics::Snapshots>();
    snapshots->add("lcu_diagnostic", [&bridge = context.bridge] { return lcu::lcu_detector_status(bridge); });
    // The client link is searched for at each call; until it is managed, the section is null.
    snapshots->add("lcuConnectionTimeline", [&managed] {
        const auto* client = managed.find<lcu::ClientLink>();
        return client ? client->timeline.snapshot() : Json();
    });
    snapshots->add("overlayRuntimeSnapshot",
                   [context] { return overlays::build_overlay_runtime_snapshot(context, "client_log_export"); });
    snapshots->add("buildPlanSnapshot", [&managed] {
        auto* plans = managed.find<draft::BuildPlanRuntime>();
        return plans ? plans->build_overlay_snapshot() : Json();
    });
    snapshots->add("smoothModeTimeline",
                   [&managed] { return managed.get<settings::RuntimeLoadPolicy>().smooth_mode_timeline_snapshot(); });
    snapshots->add("gameWindowProcessTimeline", bridge::game_window_process_timeline);
    snapshots->add("webview2", web_view_runtime);
    // These read the disk, so that they are for support alone.
    snapshots->add("crashDumps", diagnostics::build_minidump_index);
    snapshots->add("recentRecordings", [] { return recording::scan_recording_storage(3); });
    // Works on the same set through a plain reference; ownership stays with the pointer here until
    // the end.
    add_diagnostic_recorders(*snapshots, context);
    watch_machine(*snapshots, context);
    managed.manage(std::move(snapshots));
}

void start_checkpoints(const bridge::ServiceContext& context) {
    ManagedObjects& managed = context.application.managed();
    auto& snapshots = managed.get<diagnostics::Snapshots>();
    // Gathers wall time, the clock's own time, the game phase and the game id in one go, so that
    // samplers given this moment work from the same values.
    const auto look = [&bridge = context.bridge] {
        return diagnostics::SamplingMoment{.unix_ms = bridge.clock().unix_ms_u64(),
                                           .now = bridge.clock().now(),
                                           .phase = bridge::current_gameflow_phase(bridge),
                                           .game_id = bridge::current_game_id(bridge)};
    };
    // The time of the last sign is shared through a pointer: the callback can change it though its
    // captures are constant, and copies of the callback keep one common time. It begins at the
    // clock's zero, so the first sample passes once the clock reads a minute or more.
    snapshots.add_sampler("the last sign of life", [&health = managed.get<diagnostics::HealthSession>(),
                                                    shown = std::make_shared<TimePoint>()](const auto& moment) {
        // Limits the sign to one a minute, however often samples come. After a sign at 0 s, a
        // sample at 59 s returns here, while one at 60 s is let through and becomes the new
        // starting point.
        if (moment.now - *shown < 1min) return;
        *shown = moment.now;
        health.show_sign_of_life();
    });
    auto writer = std::make_shared<diagnostics::CheckpointWriter>(snapshots, look);
    // Waits for a checkpoint and reads the disk, so that it is for support alone.
    snapshots.add("diagnosticSessionHistory", [writer] { return writer->history(Scope()); });
    // Has to come before the next line, which moves the pointer away. The history section above
    // holds a share of the writer of its own.
    writer->start(context.tasks);
    managed.manage(std::move(writer));
}

}
