#pragma once
#include <string_view>
#include "base/core/async.hpp"

namespace tarnivel::test {

// What a player does who wants to know something: he opens the companion's text box, types, reads the answer and plays
// on. Only while the game has the keyboard, as the desktop may be somebody's own.
void type_question(const Scope& scope, std::string_view words);

}
