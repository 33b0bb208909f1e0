#pragma once
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>
#include "base/core/json.hpp"
#include "base/game/sentences/words.hpp"
#include "coach/questions/question_words.hpp"

namespace tarnivel::coach {

// The documents of what can be asked in so many words: each has lists of phrases, and questions by what they say of
// these (resources/game)
const Json& plain_questions();
const Json& advice_questions();
const Json& enemy_questions();
const Json& map_questions();
const Json& decision_questions();
const Json& worry_questions();

// A question about a match, read once: whatever wants to know what he says takes this.
class Said {
public:
    Said(std::string_view asked, const Json& match_facts);
    Said(const Said&) = delete;  // its sentence points into its text

    // Whether he says one of the documents' phrases in this list, whoever he names
    bool one_of(std::string_view list) const;
    // What he names of a kind, as a "measure": the one with the longest of its phrases; empty for nothing
    std::string_view named(std::string_view kind) const;
    // How many words nobody here knows, but for those in the phrases of such a listed question and the names of what
    // can be told: "black", "block"
    std::size_t count_strange_words(const Json& listed_question) const;

    std::vector<std::string> monsters() const;  // the great ones, in order
    std::vector<std::string> items() const;     // their ids

    // What stands before a word of the sentence, and what behind it
    std::string_view before(const sentences::Word& word) const;
    std::string_view behind(const sentences::Word& word) const;

    const Json& facts;                            // of the match
    const std::string question;                   // as he asks it
    const std::string text;                       // without choices: "打吗" for "打不打"
    const std::vector<sentences::Word> sentence;  // the text's words, with all that each can mean in this match
    const QuestionWords words;                    // for comparison with phrases, which champions' names can't be

private:
    const std::string spaced_;
    // Hundreds of listed questions take the same lists, so each is searched for once.
    mutable std::unordered_map<std::string_view, bool> lists_said_;
};

}
