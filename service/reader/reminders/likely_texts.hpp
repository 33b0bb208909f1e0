#pragma once
#include <span>
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// “小龙还有三十秒到达战场”: what stands in quotes is what he wants to hear, all of it.
std::string_view quoted_in(std::span<const Word> sentence);

// What he may want to hear, the likeliest first; empty where he only wants to know that it has happened.
struct LikelyText {
    std::string_view text;
    double likelihood = 0;  // the logarithm of how much likelier it is than that there is none
};
std::vector<LikelyText> likely_texts(const std::vector<Word>& sentence);

}
