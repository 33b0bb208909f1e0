/*
 * Goes through a fixed list of overlay labels and hides the visible ones that the phase or the end
 * of the game process rules out. Phase and process exit are read once, so one pass judges all
 * labels by the same facts. Nothing is kept between calls: a window that couldn't be hidden is
 * found visible by the next pass and tried again.
 */
#include "services/overlays/orchestrator/exit_guard.hpp"
#include "base/core/log.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/player_inspector.hpp"
#include "services/bridge/tracker_bridge.hpp"
#include "services/overlays/content/desired_overlays.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target target{"tarnivel_app_lib::overlays::exit_guard"};
constexpr std::string_view draft_team = "overlay-draft-team";
// overlay-minimap is listed here although managed_overlay_labels lacks it, so hide_unwanted in
// OverlayEnforcement doesn't reach it.
constexpr std::string_view guarded_labels[] = {"overlay-main",
                                               "overlay-lane",
                                               "overlay-draft-bp",
                                               "overlay-draft-summary",
                                               "overlay-draft-challenge",
                                               draft_team,
                                               "overlay-economy",
                                               "overlay-build",
                                               "overlay-mayhem",
                                               "overlay-mayhem-draft",
                                               "overlay-lane-confirm",
                                               "overlay-postgame",
                                               "overlay-minimap"};

}

void run_exit_guard_pass(OverlayDesktop& desktop, bridge::BridgeState& bridge) {
    const GamePhase phase = bridge::current_gameflow_phase(bridge);
    const bool game_gone = bridge::game_process_exit_observed();
    for (const std::string_view label : guarded_labels) {
        if (!overlay_hidden_for_phase(label, phase, game_gone)) continue;
        // The inspector is released before the window's visibility is looked at, so that it is
        // also let go when the window is already hidden or missing.
        if (label == draft_team) bridge::set_player_inspector_holder(bridge, label, false);
        if (desktop.overlay_visibility_state(label) != OverlayDesktop::Visibility::visible) continue;
        if (auto hidden = desktop.hide_if_visible(label); !hidden)
            log::warn(target, "orchestrator: exit guard hide failed; will retry",
                      {{"label", label}, {"phase", game_phase_label(phase)}, {"error", hidden.error().text()}});
        else
            log::info(target, "orchestrator: exit guard requested hide",
                      {{"label", label}, {"phase", game_phase_label(phase)}, {"process_exited", game_gone}});
    }
}

}
