/*
 * Starts the mouse gestures with which the user moves the main overlay during a draft, or resizes
 * it in Mayhem. Each entry point checks the caller, marks the placement as manual, remembers the
 * rectangle at the start and hands a follow function to WindowDrags. That function then applies
 * the motions until the button is released. The manual mark is written before the drag begins and
 * is put back if it can't begin.
 */
#include "services/overlays/draft/pregame_gestures.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/overlays/draft/draft_panel_placement.hpp"
#include "services/overlays/places/pregame_layout.hpp"
#include "services/overlays/places/window_memories.hpp"
#include "services/overlays/windows/window_placement.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::overlays {

namespace {

// One check serves both modes: the flag says which draft is wanted, and a draft of the other mode
// fails with the name of the wanted one.
Result<> check_caller(const bridge::ServiceContext& context, const WebWindow& caller, bool mayhem) {
    if (caller.label() != "overlay-main") return fail("overlay_main_only");
    if (!settings::is_runtime_authenticated(context.settings)) return fail("auth_required");
    const bool in_draft = bridge::current_gameflow_phase(context.bridge) == GamePhase::champ_select;
    if (!in_draft || bridge::is_current_session_mayhem(context.bridge) != mayhem)
        return fail(mayhem ? "mayhem_draft_only" : "rift_draft_only");
    return {};
}

Result<LogicalRect> logical_rect(const WebWindow& window) {
    // An unknown scale counts as 1, and the lower limit keeps the divisions below from zero. At
    // 1.5, a window at 300, 150 is at 200, 100.
    const double scale = std::max(window.scale().value_or(1), 0.1);
    const PhysicalPosition position = TRY(window.outer_position());
    const PhysicalSize size = TRY(window.outer_size());
    return LogicalRect{position.x / scale, position.y / scale, size.width / scale, size.height / scale};
}

void remember(const bridge::ServiceContext& context, std::string_view key, const LogicalRect& rect) {
    // Without a store nothing is remembered, but the gesture goes on.
    if (auto* memories = context.application.managed().find<WindowMemoryStore>())
        memories->remember_window_geometry_without_viewport(key, rect);
}

void follow_move(WindowDrag& drag, const Scope& scope, const bridge::ServiceContext& context) {
    while (const auto motion = drag.next(scope)) {
        // Motions count from the start, not from the last one: from x 100, a dx of 10 and then 25
        // ends at 125. The release is applied too before the loop ends.
        const PhysicalPosition place{drag.start().x + motion->dx, drag.start().y + motion->dy};
        if (!apply_window_physical_position(context, drag.window(), place) || motion->released) return;
    }
}

// From the bottom right corner
void follow_resize(WindowDrag& drag, const Scope& scope, const bridge::ServiceContext& context) {
    while (const auto motion = drag.next(scope)) {
        // Never below one pixel: a width of 300 with a dx of -400 becomes 1.
        const PhysicalSize size{std::max(drag.start().width + motion->dx, 1),
                                std::max(drag.start().height + motion->dy, 1)};
        if (!apply_window_physical_size(context, drag.window(), size) || motion->released) return;
    }
}

Result<> begin(const bridge::ServiceContext& context, const WebWindow& window, auto follow) {
    // The context is captured by value, so the callback doesn't depend on the caller's reference.
    return context.application.managed().get<WindowDrags>().begin(
        window, [context, follow](WindowDrag& drag, const Scope& scope) { follow(drag, scope, context); });
}

}

Result<> check_rift_pregame_caller(const bridge::ServiceContext& context, const WebWindow& caller) {
    return check_caller(context, caller, false);
}

Result<> begin_rift_pregame_drag(const bridge::ServiceContext& context, const WebWindow& caller,
                                 std::optional<int> panel) {
    // The main overlay's dock, manual mark and remembered place stay untouched then.
    if (panel) return begin_draft_panel_drag(context, caller, *panel);
    TRY(check_rift_pregame_caller(context, caller));
    leave_dock(context.bridge);

    const LogicalRect rect = TRY(logical_rect(caller));
    const bool was_manual = rift_pregame_manual_placement(context.settings);
    persist_rift_pregame_placement(context.settings, true);
    // If no place fits, nothing is remembered but the drag still starts; the Mayhem gesture fails
    // instead.
    if (const auto place = fit_rift_pregame_rect(rect, monitor_area_for_rect(current_monitors(), rect)))
        remember(context, "overlay-main:rift:champselect", *place);

    const auto begun = begin(context, caller, follow_move);
    if (!begun) persist_rift_pregame_placement(context.settings, was_manual);
    return begun;
}

Result<> begin_mayhem_pregame_gesture(const bridge::ServiceContext& context, const WebWindow& caller,
                                      std::string_view gesture) {
    TRY(check_caller(context, caller, true));
    if (gesture != "move" && gesture != "resize") return fail("invalid_gesture");
    // Worked out before anything is written, so unusable bounds leave the settings as they were.
    const auto place = remembered_mayhem_pregame_rect(current_monitors(), TRY(logical_rect(caller)));
    if (!place) return fail("invalid_window_bounds");

    const bool was_manual = mayhem_pregame_manual_placement(context.settings);
    persist_mayhem_pregame_placement(context.settings, true);
    remember(context, "overlay-main:mayhem:champselect", *place);

    // Both functions need the same signature, since the choice between them yields one function
    // pointer.
    const auto begun = begin(context, caller, gesture == "move" ? follow_move : follow_resize);
    if (!begun) persist_mayhem_pregame_placement(context.settings, was_manual);
    return begun;
}

}
