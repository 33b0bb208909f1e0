#include "service/reader/reminders/core_sentence.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "service/reader/reminders/learned_reminder.hpp"

namespace tarnivel::reader {

namespace {

using At = std::span<const Word>::iterator;

bool ends_sentence(const Word& word) {
    return word.as("stop") && one_of(word.text, {".", "!", "?", ";", "。", "！", "？", "；"});
}

// "I tab out, | so | tell me"
bool tells_why(const Word& word) { return one_of(ascii_lower(word.text), {"so", "所以"}); }

}

std::string_view core_of(std::span<const Word> sentence) {
    const auto asks = [](const Word& word) {
        return means_any(word, {"ask", "forbid"}) || one_of(ascii_lower(word.text), {"say", "说"});
    };
    const At ask = std::ranges::find_if(sentence, asks);
    if (ask == sentence.end()) return {};
    At begin = ask, end = std::find_if(ask, sentence.end(), ends_sentence);
    while (begin != sentence.begin() && !ends_sentence(*(begin - 1)) && !tells_why(*(begin - 1))) --begin;
    while (begin != ask && (begin->as("stop") || tells_why(*begin))) ++begin;
    const std::span<const Word> before(sentence.begin(), begin), after(end, sentence.end());
    // "It": what he has spoken of before
    const bool is_whole = !names_something(before) && !names_something(after);
    const auto points_back = [](const Word& word) {
        return word.as("him") || one_of(ascii_lower(word.text), {"it", "its", "that", "them", "there", "then", "这",
                                                                 "那", "它", "到时候", "到时"});
    };
    if (is_whole || std::any_of(begin, end, points_back)) return {};
    // What he says of when elsewhere may hold, too; afterwards he may add another time.
    const auto holds = [&](const Word& word) {
        return asks(word) || means_any(word, {"clause", "exception", "until", "whenever", "every", "own_champion"});
    };
    if (std::ranges::any_of(before, holds) || std::ranges::any_of(after, [&](const Word& word) {
            return holds(word) || is_amount(word) || means_any(word, {"objective", "no", "forbid"});
        }))
        return {};
    return {begin->text.data(), (end - 1)->text.end()};
}

}
