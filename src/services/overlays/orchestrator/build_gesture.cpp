/*
 * Turns pointer and wheel input over the build overlay into previewed offsets and scale, and saves
 * them when the gesture ends. Beginning a gesture hands the caller a value with the loaded
 * preferences, the game's id and an anchor, and the caller passes that same value to the later
 * calls, as the class itself keeps none. A move or zoom first checks that the gesture may go on,
 * then changes the preferences in it and sets them as the preview. A failed check clears the
 * preview, and so does the end, whether or not something was saved.
 */
#include "services/overlays/orchestrator/build_gesture.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/overlays/content/build_preferences.hpp"
#include "services/overlays/content/desired_overlays.hpp"
#include "services/overlays/places/build_layout.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target target{"tarnivel_app_lib::overlays::build_gesture"};
constexpr std::string_view overlay = "overlay-build";
constexpr double notch = 120, most_notches = 4, scale_per_notch = 1.06;

bool lies_on(const Bounds& place, int x, int y) {  // or on its edge
    // The subtraction is done in 64 bits, because a large x less a negative place.x could overflow
    // an int.
    return x >= place.x && y >= place.y && std::int64_t{x} - place.x <= place.width &&
           std::int64_t{y} - place.y <= place.height;
}

// Ties a pointer position to the offsets in effect there. Later moves are counted from this pair
// and not from the move before, so rounding doesn't add up over a long drag.
void anchor(BuildOverlayGesture& gesture, const BuildOverlayPlacement& placement, int x, int y) {
    gesture.anchor_offset_x = placement.effectiveOffsetX;
    gesture.anchor_offset_y = placement.effectiveOffsetY;
    gesture.anchor_x = x;
    gesture.anchor_y = y;
    gesture.preferences.set("offsetX", placement.effectiveOffsetX);
    gesture.preferences.set("offsetY", placement.effectiveOffsetY);
}

}

bool BuildGestures::build_overlay_gesture_allowed() const {
    const bridge::BridgeState& state = parts_.bridge;
    return build_overlay_phase_allowed(bridge::current_gameflow_phase(state), bridge::current_map_id(state),
                                       bridge::is_current_session_mayhem(state)) &&
           bridge::is_league_game_process(state);
}

bool BuildGestures::can_be_seen() const {
    return build_overlay_gesture_allowed() && settings::is_runtime_authenticated(parts_.settings) &&
           parts_.desktop.overlay_visibility_state(overlay) == OverlayDesktop::Visibility::visible;
}

std::optional<BuildOverlayGesture> BuildGestures::begin_build_overlay_gesture(int x, int y) {
    if (!can_be_seen()) return {};
    const auto placement =
        compute_build_overlay_placement(parts_.bridge, parts_.preferences, parts_.desktop.monitors());
    if (!placement || !lies_on(placement->physical, x, y)) return {};

    // A placement 600 pixels wide for 400 layout units gives 1.5 pixels per unit, by which moves
    // are divided.
    BuildOverlayGesture gesture{.game_id = bridge::current_game_id(parts_.bridge),
                                .preferences = load_build_overlay_preferences(parts_.settings),
                                .pixels_per_unit = placement->physical.width / placement->logical.width};
    anchor(gesture, *placement, x, y);
    // The preview has to be set before the first move, since build_overlay_gesture_alive asks for
    // an active one.
    parts_.preferences.set_build_overlay_preview(gesture.preferences);
    return gesture;
}

// An id that was missing at the start and is still missing counts as the same game.
bool BuildGestures::build_overlay_gesture_alive(const BuildOverlayGesture& gesture) const {
    return can_be_seen() && parts_.preferences.is_build_overlay_preview_active() &&
           bridge::current_game_id(parts_.bridge) == gesture.game_id;
}

bool BuildGestures::give_up() {
    parts_.preferences.clear_build_overlay_preview();
    return false;
}

void BuildGestures::try_out(BuildOverlayGesture& gesture) {
    gesture.changed = true;
    parts_.preferences.set_build_overlay_preview(gesture.preferences);
}

bool BuildGestures::move_build_overlay_gesture(BuildOverlayGesture& gesture, int x, int y) {
    if (!build_overlay_gesture_alive(gesture)) return give_up();
    // With the anchor at 100, the pointer at 160, 1.5 pixels per unit and an anchored offset of
    // 10, the new offset is 60 / 1.5 + 10 = 50.
    const auto offset = [&](int from, int to, double anchored) {
        return std::clamp((to - from) / gesture.pixels_per_unit + anchored, -8192.0, 8192.0);
    };
    gesture.preferences.set("offsetX", offset(gesture.anchor_x, x, gesture.anchor_offset_x));
    gesture.preferences.set("offsetY", offset(gesture.anchor_y, y, gesture.anchor_offset_y));
    try_out(gesture);
    return true;
}

bool BuildGestures::zoom_build_overlay_gesture(BuildOverlayGesture& gesture, int x, int y, int wheel_delta) {
    if (!build_overlay_gesture_alive(gesture)) return give_up();
    const auto placement =
        compute_build_overlay_placement(parts_.bridge, parts_.preferences, parts_.desktop.monitors());
    if (!placement) return give_up();

    const double notches = std::clamp(wheel_delta / notch, -most_notches, most_notches);
    // The next move then counts from the pointer's position at this turn of the wheel.
    anchor(gesture, *placement, x, y);
    // A wheel delta of 240 is two notches, so a scale of 1.0 becomes 1.06 * 1.06 = 1.1236. One
    // call changes it by four notches at most, and the result stays within 0.8 and 1.5.
    gesture.preferences.set("scale", std::clamp(placement->scale * std::pow(scale_per_notch, notches), 0.8, 1.5));
    try_out(gesture);
    return true;
}

void BuildGestures::end_build_overlay_gesture(const BuildOverlayGesture& gesture) {
    // A press without a move or zoom leaves changed false and saves nothing. The check needs the
    // active preview, so the preview may be cleared only afterwards.
    if (gesture.changed && build_overlay_gesture_alive(gesture)) {
        const Json& now = gesture.preferences;
        const Json patch =
            Json::object({{"offsetX", now["offsetX"]}, {"offsetY", now["offsetY"]}, {"scale", now["scale"]}});
        if (auto saved = parts_.preferences.save_build_overlay_preferences(patch); !saved)
            log::warn(target, "build overlay gesture was not saved", {{"error", saved.error().text()}});
    }
    parts_.preferences.clear_build_overlay_preview();
}

}
