#pragma once
#include "base/core/json.hpp"
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

const Json& question_table();  // resources/service/questions.json

// "打不打", "好没好" and "刷了没刷" ask whether: what remains is the word itself, and a question mark.
std::string without_choices(std::string_view text);

// The words of a question about the match, with people joined. Empty for what asks nothing, and for talk about
// something else: "漂亮", "晚饭吃什么". The text comes from without_choices() and outlasts the words.
std::vector<Word> read_question(std::string_view text);

// How much of it isn't understood, in words
double count_unknown(const std::vector<Word>& sentence);

}
