#pragma once
#include <string_view>
#include "base/core/json.hpp"

// When the enemies' Flash comes back.
namespace tarnivel::coach {

Json flash_timers_for_game(std::string_view game_id);  // null when they belong to another game

// The enemies' usual runes, which shorten the wait. False when the timers belong to another game or line-up.
bool store_flash_rune_references(std::string_view game_id, const Json& enemies_by_role, const Json& reference);

}
