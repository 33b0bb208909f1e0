#pragma once
#include "base/core/json.hpp"
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// "打不打", "好没好" and "刷了没刷" ask whether: what remains is the word itself, and a question mark.
std::string without_choices(std::string_view text);

// The words of a question about the match, with people joined and told apart: a champion is a "mate", the player
// himself ("self"), a "stranger" to this match, or else an enemy. The text comes from without_choices() and outlasts
// the words; the match has the "players".
std::vector<Word> words_of_question(std::string_view text, const Json& match);

// The enemy or teammate of this match that the word names by his champion or his role; null for any other word
const Json* player_called(const Word& word, const Json& match);

}
