#pragma once
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// What the sentence says of when besides that text, as the phrases of that kind of moment take it
std::vector<Word> words_of_moment(std::string_view kind, std::string_view text, const std::vector<Word>& sentence);

}
