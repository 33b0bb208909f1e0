#pragma once
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// What he may want to hear, the likeliest first; empty where he only wants to know that it has happened.
struct LikelyText {
    std::string_view text;
    double likelihood = 0;  // the logarithm of how much likelier it is than that there is none
};
std::vector<LikelyText> likely_texts(const std::vector<Word>& sentence);

}
