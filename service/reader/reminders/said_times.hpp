#pragma once
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"

// Which of the times that he says is meant, and whether it is one of the match, how long something lasts or how long
// before something he wants to hear of it
namespace tarnivel::reader {

bool is_clause_mark(const Word& word);  // "两级、三级都提醒我" is one clause.

// As the phrases of that kind of moment take them: "a minute before plates fall" is a time of the match, too.
void tell_times(std::string_view kind, std::vector<Word>& when);

}
