#pragma once
#include <vector>
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

// Corrects what words of a reminder mean by those around them. A word beside a time gets the group "interval" or
// "limit" where that time can't be how long before something else he is told.
void read_in_context(std::vector<Word>& words);

}
