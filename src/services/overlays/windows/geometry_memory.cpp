/*
 * Listens to overlay windows being moved or resized and remembers the places that the user has
 * chosen. An event first passes the filters that drop moves made by the program, then the window's
 * place is turned into logical units, and a short-lived NewPlace decides whether it is kept, how
 * it is fitted and under which key. The phase and the game mode steer all three decisions. Places
 * on the running game are stored together with the game's bounds when these are known.
 */
#include <cmath>
#include "platform/web_view/application.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/content/scenes.hpp"
#include "services/overlays/places/panel_rects.hpp"
#include "services/overlays/places/pregame_layout.hpp"
#include "services/overlays/places/workspace.hpp"
#include "services/overlays/windows/window_placement.hpp"

namespace tarnivel::overlays {

namespace {

constexpr int minimised_at = -29'999;  // some desktops put minimised windows far outside

// Nothing for a window that is minimised, has no area or can't tell its place. Position and size
// are divided by the scale: at 1.5, a window at 300, 150 with 1200 x 900 gives 200, 100 with 800 x
// 600.
std::optional<LogicalRect> place_of(const WebWindow& window) {
    const auto position = window.outer_position();
    const auto size = window.outer_size();
    if (!position || !size || position->x < minimised_at || position->y < minimised_at || size->width <= 0 ||
        size->height <= 0)
        return {};
    // An unknown scale counts as 1, which leaves the numbers as they are.
    const double scale = window.scale().value_or(1);
    return LogicalRect{position->x / scale, position->y / scale, size->width / scale, size->height / scale};
}

// One place that a window has come to. The program moves windows too, and that must not be taken for the user's wish.
class NewPlace {
public:
    // The phase and the mode are read once, so that the key and the fitting belong to the same
    // moment. The context and the label are only referred to, so the object must not outlive the
    // call that makes it.
    NewPlace(const bridge::ServiceContext& context, std::string_view label, const LogicalRect& rect)
        : context_(context),
          memories_(context.application.managed().get<WindowMemoryStore>()),
          label_(label),
          phase_(bridge::current_gameflow_phase(context.bridge)),
          is_mayhem_(bridge::is_current_session_mayhem(context.bridge)),
          rect_(rect) {}

    void remember() const {
        // Leaves before the general path, so fitted never sees the main overlay in a Mayhem match
        // or its loading.
        if (label_ == main_overlay && is_mayhem_ && is_loading_or_playing(phase_)) return in_mayhem_match();
        if (label_ != main_overlay && stands_as_made()) return;
        const auto kept = fitted();
        // The economy window is kept under its bare label, the same in each phase, and measured
        // against the game.
        if (kept && label_ == economy_window)
            remember_place_on_game(context_.bridge, memories_, label_, *kept);
        else if (kept)
            memories_.remember_window_geometry(overlay_memory_key(label_, phase_, is_mayhem_), *kept);
    }

private:
    // The desktop tells of the place at which a window opens, too. The next time it belongs where the client is then.
    bool stands_as_made() const {
        constexpr double borders = 3;
        // Once a place is remembered, each new one counts, even a return to where the window first
        // opened.
        if (memories_.cached_window_memory(overlay_memory_key(label_, phase_, is_mayhem_))) return false;
        const LogicalRect first = first_overlay_panel_rect(context_.bridge, current_monitors(), label_);
        // Only the corner is compared, not the size. With a first place of 100, 50 a window at
        // 102, 53 still stands as made, while one at 104, 50 has been moved.
        return std::abs(rect_.x - first.x) <= borders && std::abs(rect_.y - first.y) <= borders;
    }

    // Nothing means that the place isn't to be remembered. Panels are taken unchanged or refused;
    // the main overlay may be shifted or resized by the fitting, depending on the phase.
    std::optional<LogicalRect> fitted() const {
        const Monitors monitors = current_monitors();
        if (label_ != main_overlay)
            return economy_rect_acceptable(context_.settings, monitors, label_, rect_) ? std::optional(rect_)
                                                                                       : std::nullopt;
        if (is_loading_or_playing(phase_)) return clamp_main_overlay_ingame(context_.settings, monitors, rect_, false);
        // Outside champion select and the match there is nothing to fit to, so the place is kept
        // as it is.
        if (phase_ != GamePhase::champ_select) return rect_;
        if (!is_mayhem_)
            return is_placed_by_hand() ? fit_rift_pregame_rect(rect_, monitor_area_for_rect(monitors, rect_))
                                       : std::nullopt;
        return mayhem_pregame_manual_placement(context_.settings) ? remembered_mayhem_pregame_rect(monitors, rect_)
                                                                  : clamp_main_overlay_champselect(monitors, rect_);
    }

    bool is_placed_by_hand() const {
        using Layout = PregameLayout;
        // The layout is copied and the lock is given back at the end of this line, so the settings
        // are asked without it.
        const Layout layout = context_.bridge.area<OverlayState>().lock()->pregame_layout;
        const bool is_rail = layout.mode == Layout::Mode::floating && layout.view == Layout::View::rail;
        // The setting alone isn't enough: a docked overlay or a floating rail gets false even when
        // it is on.
        return layout.mode != Layout::Mode::docked && !is_rail && rift_pregame_manual_placement(context_.settings);
    }

    // A compact panel is left out, so that its small size doesn't replace the remembered full one.
    void in_mayhem_match() const {
        if (!is_compact_panel_size(rect_.width, rect_.height))
            remember_mayhem_main_rect(context_.bridge, memories_, rect_);
    }

    const bridge::ServiceContext& context_;
    WindowMemoryStore& memories_;
    const std::string_view label_;
    GamePhase phase_;
    const bool is_mayhem_;
    const LogicalRect rect_;
};

void on_overlay_geometry_event(const bridge::ServiceContext& context, const WebWindow& window,
                               const WindowEvent& event) {
    if (event.kind != WindowEvent::Kind::moved && event.kind != WindowEvent::Kind::resized) return;
    const std::string& label = window.label();
    if (label == main_overlay && is_overlay_game_in_progress(context.bridge)) return;  // it lies on the game
    const auto* workspace = context.application.managed().find<Workspace>();
    // A window that the workspace holds or has just placed tells of moves that aren't the user's.
    // Without a workspace this check falls away.
    if (workspace && (workspace->workspace_held_rect(label) || workspace->recently_placed(label))) return;
    if (const auto rect = place_of(window)) NewPlace(context, label, *rect).remember();
}

}

// The key is that of a Mayhem match in progress, so places from the loading screen and from the
// match share one memory. False, with nothing stored, while the overlay is collapsed.
bool remember_mayhem_main_rect(const bridge::BridgeState& state, WindowMemoryStore& memories, const LogicalRect& rect) {
    return !state.area<OverlayState>().lock()->overlay_collapsed &&
           remember_place_on_game(state, memories, overlay_memory_key(main_overlay, GamePhase::in_progress, true),
                                  rect);
}

bool remember_place_on_game(const bridge::BridgeState& state, WindowMemoryStore& memories, std::string_view key,
                            const LogicalRect& rect) {
    const auto game = game_client_bounds(state, current_monitors());
    return game ? memories.remember_window_geometry_with_viewport(key, rect, *game)
                : memories.remember_window_geometry(key, rect);
}

void install_overlay_memory_listener(const bridge::ServiceContext& context, const WebWindow& window) {
    if (!label_has_window_memory(window.label())) return;
    // The context is captured by value, since the listener runs after this call has returned.
    window.on_event([context](const WebWindow& moved, const WindowEvent& event) {
        on_overlay_geometry_event(context, moved, event);
    });
}

}
