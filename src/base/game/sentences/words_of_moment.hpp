#pragma once
#include <string_view>
#include <vector>
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

// What the sentence says of when besides that text, as the phrases of that kind of moment take it
std::vector<Word> words_of_moment(std::string_view kind, std::string_view text, const std::vector<Word>& sentence);

}
