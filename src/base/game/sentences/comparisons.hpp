#pragma once
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

// Says who is ahead as the player sees it: in "my laner is two levels ahead" the last word comes to mean "behind".
// "More" and "less" become "ahead" and "behind" where players are compared. The people must have been joined.
void compare_from_player(std::vector<Word>& words);

}
