/*
 * Reads, moves and resets the main overlay's window. Reading and moving both turn the window's
 * physical bounds into logical ones and clamp them to what the phase and mode allow; moving then
 * applies the rect and remembers it. Resetting goes the other way: it forgets the memories and
 * manual settings, puts the open windows back, and then stores a default for each scene. That
 * order matters, because the places for open windows are worked out from the same memories and
 * settings.
 */
#include "services/overlays/windows/main_overlay_place.hpp"
#include <algorithm>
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
#include "services/overlays/windows/window_placement.hpp"
#include "services/settings/pregame_scale.hpp"

namespace tarnivel::overlays {

namespace {

struct Scene {
    GamePhase phase;
    bool is_mayhem = false;
};
// The phase and mode pairs whose default places a reset stores. The mode is false where it isn't
// given.
constexpr Scene scenes[] = {{GamePhase::unknown},
                            {GamePhase::champ_select},
                            {GamePhase::in_progress},
                            {GamePhase::champ_select, true},
                            {GamePhase::in_progress, true}};

// Divides physical pixels by the scale and rounds: at scale 1.5, x 150 becomes 100 and width 961
// becomes 641. A scale that is zero, negative or not finite counts as 1, and a side is never below
// 1. A scale that can't be read at all is an error.
Result<LogicalRect> read_window_logical_bounds(const WebWindow& window) {
    double scale = TRY(in("read overlay scale factor", window.scale()));
    if (!std::isfinite(scale) || scale <= 0) scale = 1;
    const PhysicalPosition position = TRY(in("read overlay position", window.outer_position()));
    const PhysicalSize size = TRY(in("read overlay size", window.outer_size()));
    return LogicalRect{std::round(position.x / scale), std::round(position.y / scale),
                       std::max(std::round(size.width / scale), 1.0), std::max(std::round(size.height / scale), 1.0)};
}

// Covers the scene given, which needn't be the present one, so the reset can ask about a draft
// while a match runs. Phases outside draft and match share the usual panel place.
LogicalRect default_overlay_main_bounds(const bridge::ServiceContext& context, const Monitors& monitors,
                                        const Scene& scene) {
    const LogicalRect area = game_monitor_work_area(context.bridge, monitors);
    const LogicalRect usual = default_overlay_panel_rect(area, main_overlay);
    if (is_loading_or_playing(scene.phase))
        return main_overlay_ingame_panel_rect(context.bridge, monitors, scene.is_mayhem);
    if (scene.phase != GamePhase::champ_select) return usual;
    if (scene.is_mayhem) return default_mayhem_pregame_rect(monitors, usual);
    return default_draft_panel_rect(PregameView::expanded, area, settings::pregame_visual_scale(context.settings));
}

// The default passes through the same clamp as a place chosen by the user, under the scene's own
// phase and mode.
LogicalRect first_place(const bridge::ServiceContext& context, const Monitors& monitors, const Scene& scene) {
    return clamp_overlay_main_bounds(monitors, scene.phase, scene.is_mayhem,
                                     default_overlay_main_bounds(context, monitors, scene));
}

// Whether it is written at once
std::optional<bool> remember_overlay_main_bounds(const bridge::ServiceContext& context, const MainOverlayPlace& place,
                                                 bool is_mayhem) {
    auto* memories = context.application.managed().find<WindowMemoryStore>();
    if (!memories) return {};
    const std::string_view key = overlay_memory_key(main_overlay, place.phase, is_mayhem);
    if (!is_mayhem || !is_loading_or_playing(place.phase)) return memories->remember_window_geometry(key, place.rect);
    return remember_mayhem_main_rect(context.bridge, *memories, place.rect);
}

// Those that are there now open where they would anew.
Result<> put_windows_back(const bridge::ServiceContext& context, GamePhase phase) {
    // Windows that aren't open, or have no place for now, are skipped. The first failure ends the
    // loop, so windows handled before it stay moved and later ones are untouched.
    for (const std::string_view label : remembered_windows) {
        const auto window = context.application.window(label);
        const auto rect = window ? initial_overlay_rect(context, label, phase) : std::nullopt;
        if (!rect) continue;
        TRY(in(fmt::format("set {} reset position", label),
               apply_window_logical_position(context, *window, {rect->x, rect->y})));
        TRY(in(fmt::format("set {} reset size", label),
               apply_window_logical_size(context, *window, {rect->width, rect->height})));
    }
    return {};
}

}

// The rect is clamped, so it can differ from where the window really stands.
Result<MainOverlayPlace> main_overlay_place(const bridge::ServiceContext& context, const WebWindow& window) {
    const GamePhase phase = bridge::current_gameflow_phase(context.bridge);
    const LogicalRect rect =
        clamp_overlay_main_bounds(current_monitors(), phase, bridge::is_current_session_mayhem(context.bridge),
                                  TRY(read_window_logical_bounds(window)));
    return MainOverlayPlace{phase, rect};
}

Result<MovedOverlay> move_main_overlay(const bridge::ServiceContext& context, const WebWindow& window,
                                       const WantedPlace& wanted) {
    if (is_overlay_game_in_progress(context.bridge)) return fail("workspace_canvas_managed");
    const bool is_mayhem = bridge::is_current_session_mayhem(context.bridge);
    MainOverlayPlace place { bridge::current_gameflow_phase(context.bridge), TRY(read_window_logical_bounds(window)) };
    // Values that aren't given come from the window's present bounds: with the window at (100,
    // 50), sized 400 by 300, and only width 500 wanted, the clamp receives (100, 50, 500, 300).
    place.rect =
        clamp_overlay_main_bounds(current_monitors(), place.phase, is_mayhem,
                                  {wanted.x.value_or(place.rect.x), wanted.y.value_or(place.rect.y),
                                   wanted.width.value_or(place.rect.width), wanted.height.value_or(place.rect.height)});
    const auto& [x, y, width, height] = place.rect;
    // Position goes first, then size. If either fails, nothing is remembered, though the window
    // may already have moved.
    TRY(in("set overlay-main position", apply_window_logical_position(context, window, {x, y})));
    TRY(in("set overlay-main size", apply_window_logical_size(context, window, {width, height})));
    const auto saved = remember_overlay_main_bounds(context, place, is_mayhem);
    return MovedOverlay{std::move(place), saved};
}

Result<ResetOverlay> reset_main_overlay(const bridge::ServiceContext& context) {
    const GamePhase phase = bridge::current_gameflow_phase(context.bridge);
    const bool is_mayhem = bridge::is_current_session_mayhem(context.bridge);
    auto* memories = context.application.managed().find<WindowMemoryStore>();
    if (memories) TRY(memories->forget_window_geometry(remembered_windows));  // where that fails, all stays as it is
    persist_mayhem_pregame_placement(context.settings, false);
    persist_rift_pregame_placement(context.settings, false);
    // The dock and the manual settings are dealt with before the windows are put back, since
    // in_rift_draft looks at both when it picks a place.
    if (phase == GamePhase::champ_select && !is_mayhem) leave_dock(context.bridge);

    const Monitors monitors = current_monitors();
    ResetOverlay reset{.place = {phase, first_place(context, monitors, {phase, is_mayhem})}};
    // Without a store no window is moved and the list of scenes stays empty; the answer still
    // names the default place.
    if (memories) {
        TRY(put_windows_back(context, phase));
        for (const Scene& scene : scenes) {
            const std::string_view key = overlay_memory_key(main_overlay, scene.phase, scene.is_mayhem);
            // Stored only after put_windows_back, which would otherwise find these entries as
            // remembered places.
            memories->remember_window_geometry_without_viewport(key, first_place(context, monitors, scene));
            reset.scenes.push_back(key);
        }
    }
    return reset;
}

}
