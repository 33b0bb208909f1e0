#pragma once
#include <optional>
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/places/pregame_rects.hpp"

namespace tarnivel::settings {
class Settings;
}

// How the main overlay stands during a draft: what its page asks for, and what the user has made of it.
namespace tarnivel::overlays {

void set_pregame_layout(bridge::BridgeState& state, const PregameLayout& layout);
void leave_dock(bridge::BridgeState& state);  // the user moves the window away from the client's

// Whether the window's place is the user's own from now on. A preference that can't be written is only logged.
void persist_rift_pregame_placement(settings::Settings& settings, bool manual);
void persist_mayhem_pregame_placement(settings::Settings& settings, bool manual);

// On the monitor where it was left.
std::optional<LogicalRect> remembered_mayhem_pregame_rect(const Monitors& monitors, const LogicalRect& stored);

}
