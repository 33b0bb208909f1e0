#include "service/reader/reminders/advice.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/text_edges.hpp"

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

// "If", "的时候", "each": what follows or stands before it tells when.
bool leads_to_moment(const Word& word) {
    return means_any(word, {"clause", "every", "until", "often", "a_while", "ready", "ready_word", "lives"}) ||
           one_of(ascii_lower(word.text), {"after", "的时候", "时候", "时", "的话", "每次", "等", "等到", "当", "要是",
                                           "之前", "以前", "之后", "以后", "了就"}) ||
           word.text.starts_with("就");
}

// "Ult's up: ping it": the one tells when to do the other.
bool parts_moment(const Word& word) { return one_of(word.text, {":", "：", "=", "→", ">"}); }

bool is_before(const Word& word) { return one_of(ascii_lower(word.text), {"before", "b4"}); }

bool is_time(const Word& word) {
    return means_any(word, {"time", "moment", "from_now", "hour", "midnight", "skill_points"}) ||
           one_of(ascii_lower(word.text), {"in a bit", "soon", "shortly"});
}

// "…，提醒我 | 别忘"
bool is_idle(const Word& word) {
    return means_any(word, {"stop", "told", "joint", "please", "polite", "particle", "self", "fill"}) ||
           one_of(word.text, {"别忘", "别忘了", "忘", "忘了", "别"});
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

std::string_view advice_in(Sentence sentence) {
    if (sentence.empty() || std::ranges::any_of(sentence, leads_to_moment) || std::ranges::any_of(sentence, is_time))
        return {};
    const auto asks = [](const Word& word) { return means_any(word, {"ask", "forbid"}); };
    const auto ask = std::ranges::find_if(sentence, asks);
    Sentence text = sentence;
    if (ask == sentence.end()) {
        // "Slow push | before I recall"
        if (says_any(sentence, {"question", "about_program"}) || std::ranges::any_of(sentence, parts_moment) ||
            is_before(sentence.front()))
            return {};
    } else if (std::ranges::any_of(sentence, is_before)) {
        return {};
    } else {
        const Sentence before(sentence.begin(), ask), after(ask + 1, sentence.end());
        // "大招好了 | 提醒我": in Chinese that tells when.
        const bool is_joined = std::ranges::any_of(before, [](const Word& word) { return !is_idle(word); }) &&
                               !ends_clause(before.back()) && !is_set_apart(before.back(), *ask);
        if (is_joined && !is_ascii(ask->text)) return {};
        text = std::ranges::all_of(after, is_idle) ? before : after;
    }
    while (!text.empty() && means_any(text.front(), {"stop", "told", "joint"})) text = text.subspan(1);
    while (!text.empty() && ends_clause(text.back())) text = text.first(text.size() - 1);
    if (text.empty() || std::ranges::all_of(text, is_idle) || std::ranges::any_of(text, asks)) return {};
    // "…, | I always forget"
    const auto aside = std::find_if(text.rbegin(), text.rend(), ends_clause);
    if (aside != text.rend() && aside != text.rbegin() &&
        is_excuse({aside.base()->text.data(), text.back().text.end()}))
        text = {text.begin(), aside.base() - 1};
    return {text.front().text.data(), text.back().text.end()};
}

}
