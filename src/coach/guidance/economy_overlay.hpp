#pragma once
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// What every player's items are worth, for the economy overlay; null while prices or players aren't known.
Json build_economy_overlay(const CoachServices& services, const TickView& tick);

// Prices belong to the signed-in user: the next match asks for them anew.
void clear_item_price_catalog_key();

}
