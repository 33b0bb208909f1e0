#pragma once
#include <optional>
#include "platform/system/bounds.hpp"
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/places/monitor_areas.hpp"

// Where the Mayhem mode's augments are shown. The data is what its recognition last told: the overlay lies exactly over
// the offer that the game shows.
namespace tarnivel::overlays {

bool mayhem_overlay_should_show(const Json& overlay_data);
std::optional<Bounds> stored_mayhem_overlay_position(const Json& overlay_data);
std::optional<LogicalRect> mayhem_overlay_ingame_rect(const bridge::BridgeState& state, const Monitors& monitors);

// Whether the augments are on: once they were shown they stay ready, so that they don't flicker with the recognition.
bool mayhem_augment_latch(bool latched, bool in_live_mayhem_game, GameWindowState window, bool wants_to_show);

// Over the row of champions in the League client's window
std::optional<LogicalRect> mayhem_draft_rail_rect(const bridge::BridgeState& state, const Monitors& monitors);

}
