/*
 * Takes the main overlay page's report of its panels and passes it to two receivers. The
 * WindowFactory cuts the window to the panels, and the Workspace gets the report together with the
 * game and window it was made in. Caller and report are checked first, so a refused report changes
 * neither.
 */
#include "services/overlays/windows/workspace_reports.hpp"
#include <cmath>
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/windows/window_factory.hpp"

namespace tarnivel::overlays {

namespace {

// Whole pixels of the window that the panels lie on.
std::vector<Bounds> panels_of(const WorkspaceSurfaceReport& report, double zoom) {
    std::vector<Bounds> panels;
    for (const auto& surface : report.surfaces) {
        const auto [left, top, right, bottom] = surface.rect;
        // Rounded outwards so that no edge is cut off: at a zoom of 1.5, 10.5 to 20.5 becomes
        // 15.75 to 30.75, so x is 15 and the width 16.
        const int x = static_cast<int>(std::floor(left * zoom)), y = static_cast<int>(std::floor(top * zoom));
        panels.push_back(
            {x, y, static_cast<int>(std::ceil(right * zoom)) - x, static_cast<int>(std::ceil(bottom * zoom)) - y});
    }
    return panels;
}

}

// One missing part is enough for no setting at all, and unknown visibility counts as hidden. The
// bounds are those of the inside of the window, where the page lies.
std::optional<WorkspaceSetting> current_workspace_setting(const bridge::ServiceContext& context,
                                                          const WebWindow& window) {
    const auto game = in_game_tracked_window(context.settings, context.bridge);
    const auto position = window.inner_position();
    const auto size = window.inner_size();
    if (!game || !position || !size || !window.is_visible().value_or(false) ||
        !is_overlay_game_in_progress(context.bridge))
        return {};
    return WorkspaceSetting{bridge::current_game_id(context.bridge), *game,
                            Bounds{position->x, position->y, size->width, size->height}};
}

// A report with renew_only leaves the panels as they are but still goes to the workspace.
Result<bool> apply_workspace_surfaces(const bridge::ServiceContext& context, const WebWindow& caller,
                                      const WorkspaceSurfaceReport& report) {
    if (caller.label() != "overlay-main") return fail("workspace_controller_only");
    if (!validate_workspace_surfaces(report)) return fail("invalid_workspace_surfaces");
    ManagedObjects& managed = context.application.managed();
    // What is on the screen must be seen, whether anybody else can use the report or not.
    if (!report.renew_only)
        managed.get<WindowFactory>().set_main_overlay_panels(caller, panels_of(report, caller.zoom().value_or(1)));
    auto* const workspace = managed.find<Workspace>();
    // Without a workspace or a setting the answer is false and not an error, though the window may
    // have been cut already.
    const auto made_in = current_workspace_setting(context, caller);
    return workspace && made_in && workspace->apply_workspace_report(report, *made_in);
}

}
