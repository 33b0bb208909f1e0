/*
 * Gives overlay pages read access to the Mayhem data, the champion catalog and the runtime
 * snapshot, and lets them read and set the mouse policy. The handlers fetch the state at each call
 * and keep no copy, so the bridge state must outlive the registry.
 */
#include "commands/overlay/overlay_state.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/orchestrator/runtime_snapshot.hpp"

namespace tarnivel::commands {

void add_overlay_state_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    bridge::BridgeState& state = context.bridge;
    registry.add("overlay_get_mayhem_overlay_data",
                 [&state](CommandCall&) -> Result<Json> { return bridge::mayhem_overlay_data(state); });
    registry.add("overlay_get_champion_catalog",
                 [&state](CommandCall&) -> Result<Json> { return bridge::champion_catalog_entries(state); });

    registry.add("overlay_get_runtime_snapshot", [context](CommandCall& call) -> Result<Json> {
        const std::string_view reason = trim(call.text("reason"));
        // A missing or blank reason is replaced by the command's own name, so the snapshot builder
        // is given one in either case.
        return overlays::build_overlay_runtime_snapshot(context,
                                                        reason.empty() ? "overlay_get_runtime_snapshot" : reason);
    });

    // Reads the same flag that the setter below writes and that the main bootstrap sends as
    // mouseIgnored.
    registry.add("overlay_get_mouse_policy", [&state](CommandCall&) -> Result<Json> {
        return Json::object({{"ignored", state.area<overlays::OverlayState>().lock()->overlay_main_mouse_ignored}});
    });
    // Only what is wanted: the overlays apply it to the window when they next place it.
    registry.add("overlay_set_mouse_policy", [&state](CommandCall& call) -> Result<Json> {
        const bool ignored = *call["ignored"].as_bool();
        state.area<overlays::OverlayState>().lock()->overlay_main_mouse_ignored = ignored;
        // Both members repeat the value just stored; pendingReconcile tells the page that the
        // window itself has not followed yet.
        return Json::object({{"ignored", ignored},
                             {"requestedIgnored", ignored},
                             {"forced", false},
                             {"reason", "requested"},
                             {"pendingReconcile", true}});
    });
}

}
