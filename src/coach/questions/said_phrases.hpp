#pragma once
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "coach/questions/question_words.hpp"

namespace tarnivel::coach {

// The documents of what can be asked in so many words: each has lists of phrases, and questions by what they say of
// these (resources/game)
const Json& plain_questions();
const Json& advice_questions();
const Json& map_questions();

// What he says of the documents' phrases, whoever he names
class Said {
public:
    Said(std::string_view question, const Json& facts);

    bool one_of(std::string_view list) const;
    // What he names of a kind, as a "measure": the one with the longest of its phrases; empty for nothing
    std::string_view named(std::string_view kind) const;

    const QuestionWords words;

private:
    const std::string spaced_;
};

}
