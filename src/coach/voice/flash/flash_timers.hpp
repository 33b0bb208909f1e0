#pragma once
#include <string_view>
#include "base/core/async.hpp"
#include "coach/context/tick_view.hpp"
#include "coach/voice/flash/flash_timer_state.hpp"

// When the enemies' Flash comes back.
namespace tarnivel::coach {

// There is one match, and so one set of timers. Its lock is held for short steps only, never while others are told.
Guarded<FlashTimerState>& flash_timer_state();

// Every tick: the timers belong to this match and its line-up, and some have run out. What pages are told of them.
Json refresh_flash_timers(const TickView& tick);
Json flash_timers_for_game(std::string_view game_id, std::uint64_t now_ms);  // null when they belong to another game

// The enemies' usual runes, which shorten the wait. False when the timers belong to another game or line-up.
bool store_flash_rune_references(std::string_view game_id, const Json& enemies_by_role, const Json& reference);

}
