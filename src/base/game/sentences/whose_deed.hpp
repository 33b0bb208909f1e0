#pragma once
#include <optional>
#include <span>
#include "base/game/sentences/words.hpp"

// Who does it, and to whom: the same words tell of a kill and of a death.
namespace tarnivel::sentences {

// "Their team gets an ace", "他们团灭了我们": whether his own team is wiped out; nothing where his words leave that
// open
std::optional<bool> are_we_aced(std::span<const Word> when);

// "Zed kills | me", "对面小炮把我 | 杀了"
bool is_player_killed(std::span<const Word> when);

}
