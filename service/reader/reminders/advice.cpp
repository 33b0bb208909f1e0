#include "service/reader/reminders/advice.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::reader {

namespace {

using Sentence = std::span<const Word>;

bool ends_clause(const Word& word) { return word.as("stop") != nullptr; }

// "Just | dodge", "please | don't tilt", but "我要 | 上王者"
bool is_light(const Word& word) {
    return means_any(word, {"fill", "then", "please", "joint", "polite", "particle"}) && !word.as("no") &&
           !word.text.starts_with("我");
}

bool begins_with_deed(Sentence clause) {
    const auto first = std::ranges::find_if_not(clause, is_light);
    return first != clause.end() && means_any(*first, {"do", "no"}) && !ascii_lower(first->text).starts_with("i ") &&
           !first->text.ends_with("ed");  // "well played"
}

}

bool is_order_to_himself(Sentence sentence) {
    if (says_any(sentence, {"ask", "question", "about_program"})) return false;
    for (auto first = sentence.begin(); first < sentence.end(); ++first) {
        const auto last = std::find_if(first, sentence.end(), ends_clause);
        if (begins_with_deed({first, last})) return true;
        first = last;
        if (last == sentence.end()) break;
    }
    return false;
}

}
