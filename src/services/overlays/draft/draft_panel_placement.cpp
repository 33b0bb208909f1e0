/*
 * Moves a draft panel between the main overlay and a window of its own, on request or by dragging.
 * begin_draft_panel_drag checks the caller and hands a PanelDrag to the window drags; its follow
 * loop moves the window, shows the dock hint and, on release, calls place_draft_team_panel. That
 * checks everything again, saves the panel's toggle and tells the pages. The toggle is what
 * records where the panel belongs.
 */
#include "services/overlays/draft/draft_panel_placement.hpp"
#include "base/core/log.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/lcu/client_data.hpp"
#include "services/overlays/content/desired_overlays.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/places/panel_rects.hpp"
#include "services/overlays/places/window_memories.hpp"
#include "services/overlays/windows/window_placement.hpp"
#include "services/settings/overlay_toggles.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target target{"tarnivel_app_lib::overlays::draft_panel_placement"};

// Neither lookup checks its index, so a panel number must be from 0 to 3.
std::string_view label_of(int panel) { return draft_panel_labels[static_cast<std::size_t>(panel)]; }
std::string_view id_of(int panel) { return draft_panel_ids[static_cast<std::size_t>(panel)]; }

std::optional<WebWindow> visible_overlay_main_window(const bridge::ServiceContext& context) {
    auto window = context.application.window(main_overlay);
    // A window whose visibility cannot be read counts as hidden.
    if (window && !window->is_visible().value_or(false)) window.reset();
    return window;
}

std::optional<Bounds> visible_overlay_main_bounds(const bridge::ServiceContext& context) {
    const auto window = visible_overlay_main_window(context);
    return window ? window_outer_bounds(*window) : std::nullopt;
}

std::optional<std::int64_t> draft_game_id(const bridge::ServiceContext& context) {
    return bridge::session_game_id(lcu::current_primary_champ_select_session(context.bridge));
}

// The window that comes next shows up where the user dropped the panel.
void remember_place(const bridge::ServiceContext& context, int panel, PhysicalPosition pointer) {
    if (auto* memories = context.application.managed().find<WindowMemoryStore>())
        memories->remember_window_geometry_without_viewport(
            label_of(panel), draft_panel_rect_at_point(current_monitors(), pointer.x, pointer.y));
}

// A panel that is being dragged, out of the main overlay or back to it.
class PanelDrag {
public:
    PanelDrag(const bridge::ServiceContext& context, int panel, bool standalone)
        : context_(context),
          panel_(panel),
          standalone_(standalone),
          main_overlay_(visible_overlay_main_bounds(context)),
          game_id_(draft_game_id(context)) {}

    // Runs until the button is released, the motions end or a move fails. Only a release can place
    // the panel; the other ways out just take the hint away.
    void follow(WindowDrag& drag, const Scope& scope) {
        while (const auto motion = drag.next(scope)) {
            // Only the panel's own window follows the pointer. In a drag out of the main overlay,
            // the main overlay stays where it is.
            if (standalone_ && motion->begun && !move(drag, *motion)) break;
            if (motion->released) {
                show_dock_hint(false);
                return drop(drag, *motion);
            }
            show_dock_hint(standalone_ && motion->begun && is_over(main_overlay_, motion->pointer));
        }
        show_dock_hint(false);
    }

private:
    static bool is_over(const std::optional<Bounds>& bounds, const PointerState& pointer) {
        return bounds && contains_point(*bounds, pointer.x, pointer.y);
    }

    bool move(const WindowDrag& drag, const WindowDrag::Motion& motion) {
        // Reckoned from the start of the drag, not from the last place, so rounding or a skipped
        // motion cannot add up. A start of (100, 200) and a motion of (30, -10) give (130, 190).
        const PhysicalPosition place{drag.start().x + motion.dx, drag.start().y + motion.dy};
        const auto moved = apply_window_physical_position(context_, drag.window(), place);
        if (!moved)
            log::debug(target, "draft panel drag ended during move",
                       {{"error", moved.error().text()}, {"panel", id_of(panel_)}});
        return moved.has_value();
    }

    void show_dock_hint(bool shown) {
        // The exchange stores the new state and yields the old one, so the page hears of changes
        // and not of every motion.
        if (shown == std::exchange(hint_shown_, shown) || !context_.application.window(label_of(panel_))) return;
        bridge::emit_to_window(context_.application, label_of(panel_), "overlay-draft-panel-dock-hint", shown);
    }

    // A draft that began anew meanwhile has another main overlay.
    void drop(const WindowDrag& drag, const WindowDrag::Motion& motion) {
        // Measured anew, since the main overlay may have moved or gone during the drag; the hint
        // went by the bounds from the start. A press without a drag places nothing.
        const auto main = visible_overlay_main_bounds(context_);
        if (!main || !motion.begun || draft_game_id(context_) != game_id_) return;
        // A panel with its own window must land on the main overlay to dock, and one from the main
        // overlay must land outside it to leave.
        if (is_over(main, motion.pointer) != standalone_) return;
        const PhysicalPosition pointer{motion.pointer.x, motion.pointer.y};
        static_cast<void>(place_draft_team_panel(context_, drag.window(), panel_, !standalone_,
                                                 standalone_ ? std::nullopt : std::optional(pointer)));
    }

    // A copy, so the drag does not rely on the caller's context object living on.
    const bridge::ServiceContext context_;
    const int panel_;
    const bool standalone_;  // when the drag began
    const std::optional<Bounds> main_overlay_;
    const std::optional<std::int64_t> game_id_;
    bool hint_shown_ = false;
};

}

// Asked when a drag begins and again when the panel is placed, because the draft may end or the
// window may be hidden in between.
Result<> check_draft_panel_placement(const bridge::ServiceContext& context, const WebWindow& caller, int panel) {
    const std::string& label = caller.label();
    if (label != main_overlay && label != label_of(panel)) return fail("draft_panel_window_only");
    const bool hidden = context.bridge.area<OverlayState>().lock()->manually_hidden_overlays.contains(label);
    if (hidden || !caller.is_visible().value_or(false) || !draft_overlays_eligible(context.settings, context.bridge))
        return fail("draft_team_not_visible");
    return {};
}

Result<Json> place_draft_team_panel(const bridge::ServiceContext& context, const WebWindow& caller, int panel,
                                    bool standalone, std::optional<PhysicalPosition> pointer) {
    TRY(check_draft_panel_placement(context, caller, panel));
    // The main overlay can only send a panel out, and a panel's own window can only send it back.
    if (standalone != (caller.label() == main_overlay)) return fail("invalid_draft_team_placement");

    const std::string_view toggle = settings::draft_panel_toggle(panel);
    Json toggles = settings::read_overlay_toggles(context.settings);
    // Already where it should be: nothing is saved and no page is told.
    if (std::as_const(toggles)[toggle].as_bool() == standalone) return toggles;
    // Docking needs a main overlay that is switched on and visible, or the panel would disappear
    // from both places.
    if (!standalone && (std::as_const(toggles)["bp"].as_bool() != true || !visible_overlay_main_window(context)))
        return fail("draft_team_main_window_hidden");

    toggles = TRY(settings::set_overlay_toggle(context.settings, toggle, standalone));
    // After the save, so that a failed one leaves no new place behind, and before the pages hear
    // of the change.
    if (pointer) remember_place(context, panel, *pointer);
    bridge::emit_to_all(context.application, "overlay-toggles-updated", toggles);
    if (!standalone)
        bridge::emit_to_window(context.application, main_overlay, "overlay-draft-panel-docked",
                               Json::object({{"panel", id_of(panel)}, {"toggles", toggles}}));
    return toggles;
}

Result<> begin_draft_panel_drag(const bridge::ServiceContext& context, const WebWindow& caller, int panel) {
    TRY(check_draft_panel_placement(context, caller, panel));
    // The callable shares ownership, which keeps the drag alive after this function returns. The
    // main overlay's bounds and the game's id are taken here, at the start.
    auto drag = std::make_shared<PanelDrag>(context, panel, caller.label() != main_overlay);
    return context.application.managed().get<WindowDrags>().begin(
        caller, [drag](WindowDrag& motions, const Scope& scope) { drag->follow(motions, scope); });
}

}
