#pragma once
#include <span>
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"

// Which of the times that he says is meant, and whether it is one of the match, how long something lasts or how long
// before something he wants to hear of it
namespace tarnivel::reader {

bool is_clause_mark(const Word& word);  // "两级、三级都提醒我" is one clause.

// "Three minutes | before | 20": once, and not until then
bool is_before_time(std::span<const Word> when);

// As the phrases of that kind of moment take them: "a minute before plates fall" is a time of the match, too.
void tell_times(std::string_view kind, std::vector<Word>& when);

// "二十分钟大龙，十九分钟叫我", "6 min grubs, remind me at 5:40": the one at which he wants to be called
void heed_called_time(std::vector<Word>& when, std::string_view text);

// "Pizza in the oven, 12 minutes": what goes on beside the match is counted from now.
void mark_time_of_chore(std::vector<Word>& when, std::span<const Word> sentence);

}
