#pragma once
#include <optional>
#include "platform/system/bounds.hpp"
#include "services/overlays/monitor_areas.hpp"
#include "services/overlays/scenes.hpp"

// Where the Mayhem mode's augments are shown. The data is what its recognition last told: the overlay lies exactly over
// the offer that the game shows.
namespace tarnivel::overlays {

bool mayhem_overlay_should_show(const Json& overlay_data);
std::optional<Bounds> stored_mayhem_overlay_position(const Json& overlay_data);
std::optional<LogicalRect> mayhem_overlay_ingame_rect(const bridge::BridgeState& state, const Monitors& monitors);

// Whether the augments are on: once they were shown they stay ready, so that they don't flicker with the recognition.
bool mayhem_augment_latch(bool latched, bool in_live_mayhem_game, GameWindowState window, bool wants_to_show);

}
