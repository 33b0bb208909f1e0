#pragma once
#include <vector>
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

// Corrects what words of a reminder mean by those around them.
void read_in_context(std::vector<Word>& words);

}
