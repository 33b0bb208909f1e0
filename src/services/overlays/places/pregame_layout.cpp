/*
 * Keeps the main overlay's layout for the draft in the shared OverlayState and its two placement
 * preferences in the settings. The layout is reached only under that state's lock. The remembered
 * Mayhem rectangle is fitted to the monitor it overlaps most, so it follows the monitors present
 * now.
 */
#include "services/overlays/places/pregame_layout.hpp"
#include "base/core/log.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target rift_target{"tarnivel_app_lib::overlays::pregame_layout"};
constexpr log::Target mayhem_target{"tarnivel_app_lib::overlays::mayhem_pregame_window"};

}

void set_pregame_layout(bridge::BridgeState& state, const PregameLayout& layout) {
    state.area<OverlayState>().lock()->pregame_layout = layout;
}

void leave_dock(bridge::BridgeState& state) {
    using Mode = PregameLayout::Mode;
    // Held to the end, so that the mode can't change between the test and the write. Only a docked
    // layout becomes floating; other modes stay as they are.
    const auto overlays = state.area<OverlayState>().lock();
    if (overlays->pregame_layout.mode == Mode::docked) overlays->pregame_layout.mode = Mode::floating;
}

void persist_rift_pregame_placement(settings::Settings& settings, bool manual) {
    // A failed write goes no further than the log, so callers don't learn of it.
    if (const auto stored = settings.store_setting_value("riftPregameManualPlacement", manual); !stored)
        log::warn(rift_target, "could not persist Rift pregame window preference", {{"error", stored.error().text()}});
}

void persist_mayhem_pregame_placement(settings::Settings& settings, bool manual) {
    if (const auto stored = settings.store_setting_value("mayhemPregameManualPlacement", manual); !stored)
        log::warn(mayhem_target, "could not persist Mayhem pregame window preference",
                  {{"error", stored.error().text()}});
}

std::optional<LogicalRect> remembered_mayhem_pregame_rect(const Monitors& monitors, const LogicalRect& stored) {
    return fit_mayhem_pregame_rect(stored, monitor_area_for_rect(monitors, stored));
}

}
