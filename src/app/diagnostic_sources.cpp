#include "app/diagnostic_sources.hpp"
#include "app/diagnostic_recorders.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/tracker_bridge/diagnostics.hpp"
#include "services/diagnostics/snapshots.hpp"
#include "services/draft/build_plan/plan_runtime.hpp"
#include "services/lcu/client_link.hpp"
#include "services/lcu/detector_status.hpp"
#include "services/overlays/orchestrator/runtime_snapshot.hpp"
#include "services/recording/storage/storage_report.hpp"
#include "services/settings/runtime_load_policy.hpp"

namespace tarnivel::app {

void connect_diagnostic_sources(const bridge::ServiceContext& context) {
    ManagedObjects& managed = context.application.managed();
    auto snapshots = std::make_shared<diagnostics::Snapshots>();
    snapshots->add("lcu_diagnostic", [&bridge = context.bridge] { return lcu::lcu_detector_status(bridge); });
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
    // Reads the disk, so that it is for support alone.
    snapshots->add("recentRecordings", [] { return recording::scan_recording_storage(3); });
    add_diagnostic_recorders(*snapshots, context);
    managed.manage(std::move(snapshots));
}

}
