#pragma once
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"
#include "service/reader/reminders/moments.hpp"

namespace tarnivel::reader {

// "Take plates | , got it?", "别一直跟大家 | 打团", "tell mid | to be careful": his words from their beginning to their
// end, without what he says to the program and what belongs to something else
std::string_view with_clean_edges(std::string_view text, const std::vector<Word>& words, const LeftOut& left);

// "炮车来了喊我 | 老是漏": why he asks, and nothing to hear
bool is_excuse(std::string_view text);

}
