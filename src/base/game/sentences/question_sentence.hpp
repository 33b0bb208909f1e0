#pragma once
#include "base/core/json.hpp"
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

// resources/service/questions.json: the words of questions by what they mean, and the plans. The first plan that fits
// counts. It fits a sentence that "says" all of these things and none that stands under "unless"; with "only", nothing
// but these and small words, and with "isPlain" no word that isn't known. A "bare" one names something and no more, so
// that it may go on from the question before. The "doubts" name what answers of some families have nothing to do with:
// where a sentence says it, that plan was a guess, and nothing is understood.
const Json& question_table();

// "哪双", "几套", "what do i do": a phrase with one of these in it asks, whatever else it says. A lone English word may
// as well join two clauses.
bool has_question_word(const Word& word);

// "打不打", "好没好" and "刷了没刷" ask whether: what remains is the word itself, and a question mark.
std::string without_choices(std::string_view text);

// The words of a question about the match, with people joined. Empty for what asks nothing, and for talk about
// something else: "漂亮", "晚饭吃什么". The text comes from without_choices() and outlasts the words.
std::vector<Word> read_question(std::string_view text);

// How much of it isn't understood, in words
double count_unknown(const std::vector<Word>& sentence);

}
