#include "service/reader/reminders/whole_text.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/left_out.hpp"

namespace tarnivel::reader {

namespace {

bool ends_text(const Word& word) {
    const bool is_his_wish = ascii_lower(word.text).starts_with("i ");  // "think about what | I want | to buy"
    return means_any(word, {"stop", "ask", "forbid", "polite", "often", "a_while", "until", "exception"}) ||
           (word.as("please") && !is_his_wish);
}

bool begins_moment(const Word& word) {
    // "If I'm | ahead"
    return !word.as("ahead") &&
           means_any(word, {"when", "clause", "whenever", "every", "after", "before", "until", "first_time"});
}

bool leads_on(const Word& word) {
    return begins_moment(word) || means_any(word, {"at", "then", "joint"}) ||
           one_of(ascii_lower(word.text),
                  {"around", "about", "at", "in", "by", "like", "on", "for", "but", "and", "so", "because"});
}

// "I have an | ultimate"
bool needs_noun(const Word& word) { return one_of(ascii_lower(word.text), {"a", "an", "the", "my", "to", "of", "in"}); }

}

std::string_view whole_text(std::string_view text, std::span<const Word> sentence, const LeftOut& left) {
    const auto first = std::ranges::find_if(sentence, [&](const Word& word) { return begins_in(text, word); });
    const auto end = std::find_if(first, sentence.end(), [&](const Word& word) { return !begins_in(text, word); });
    if (first == end) return text;
    const auto is_held = [&](const Word& word) { return left.holds(word.text); };
    const auto ends = [&](const Word& word) {
        return ends_text(word) && !(ascii_equal(word.text, "just") && (&word - 1)->as("no"));  // "not just myself"
    };
    const auto clause = std::find_if(end, sentence.end(), ends);
    const auto says_when = [](const Word& word) { return begins_moment(word) || is_amount(word) || word.as("at"); };
    // "When I recall tell me to think about | what I want to buy": nothing more is said of when.
    const bool is_told_before =
        is_ascii(text) && std::any_of(sentence.begin(), first, is_held) && std::none_of(end, clause, says_when);
    auto last = is_told_before ? clause : std::find_if(end, clause, is_held);
    // "Use smite | on dragon and not on the camp | when dragon is up": he says it again where he tells when.
    const auto is_said_again = [&](auto word) {
        const auto when = std::find_if(word + 1, clause, [](const Word& each) { return each.as("clause"); });
        return when != clause &&
               std::any_of(when, clause, [&](const Word& each) { return ascii_equal(each.text, word->text); });
    };
    while (is_ascii(text) && last != clause && is_said_again(last)) last = std::find_if(last + 1, clause, is_held);
    const bool is_moment = last != clause;
    if (is_moment && !is_ascii(text)) {
        last = end;
    } else if (is_moment) {
        // The moment begins with the words that lead to it: "| when I'm | 6".
        auto begin = last;
        while (begin > end && !begins_moment(*begin)) --begin;
        if (!begins_moment(*begin))
            for (begin = last; begin > end && !leads_on(*begin);) --begin;
        last = begin;
    } else if (std::none_of(sentence.begin(), first, is_held) && std::none_of(last, sentence.end(), is_held)) {
        last = std::find_if(end, last, begins_moment);  // it is told nowhere else
    }
    // "… not for getting in." leads to nothing.
    const bool leads_to_more = last == sentence.end() || !one_of(last->text, {".", "!"});
    while (leads_to_more && last > end && leads_on(*(last - 1))) --last;
    if (last > end && !is_set_apart(*(end - 1), *end)) return {text.data(), (last - 1)->text.end()};
    if (end != sentence.end() && !is_held(*end) && needs_noun(*(end - 1))) return {text.data(), end->text.end()};
    auto kept = end;
    // "Freeze | if I'm" ahead
    const auto is_small = [](const Word& word) { return means_any(word, {"self", "copula", "fill"}); };
    auto begin = kept;
    while (begin - first > 1 && is_small(*(begin - 1))) --begin;
    if (is_ascii(text) && clause != end && begin - first > 1 && begins_moment(*(begin - 1))) kept = begin - 1;
    while (is_moment && kept - first > 1 && leads_on(*(kept - 1))) --kept;
    return {text.data(), (kept - 1)->text.end()};
}

}
