#pragma once
#include <string>

namespace tarnivel {

// The state of a long game as the game's own port reports it: about 100 KB, always the same.
std::string game_snapshot();

}
