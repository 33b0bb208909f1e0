#pragma once
#include <string_view>
#include "coach/context/tick_view.hpp"

// When the enemies' Flash comes back.
namespace tarnivel::coach {

// Every tick: the timers belong to this match and its line-up, and some have run out. Null when there are none.
Json refresh_flash_timers(const TickView& tick);
Json flash_timers_for_game(std::string_view game_id);  // null when they belong to another game

// The enemies' usual runes, which shorten the wait. False when the timers belong to another game or line-up.
bool store_flash_rune_references(std::string_view game_id, const Json& enemies_by_role, const Json& reference);

}
