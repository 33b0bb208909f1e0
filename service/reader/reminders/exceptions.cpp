#include "service/reader/reminders/exceptions.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/left_out.hpp"
#include "service/reader/reminders/reminder_words.hpp"

namespace tarnivel::reader {

namespace {

using Part = std::span<const Word>;

// "残血 | 就算了"
bool follows_exception(const Word& word) {
    return one_of(word.text, {"除外", "例外", "不算"}) ||
           std::ranges::any_of(std::array{"就算了", "那就", "就别", "就不"},
                               [&](std::string_view begin) { return word.text.starts_with(begin); });
}

bool leads_to_exception(const Word& word) {
    return word.as("exception") && !follows_exception(word) &&
           !one_of(ascii_lower(word.text), {"aram", "urf", "而是", "不是", "直到", "为止", "大乱斗", "无限火力"});
}

// What he excepts, with the word that says so
Part excepted_in(Part sentence) {
    const auto ends = [](const Word& word) { return means_any(word, {"stop", "ask", "otherwise"}); };
    const auto first = std::ranges::find_if(sentence, leads_to_exception);
    if (first != sentence.end()) return {first, std::find_if(first, sentence.end(), ends)};
    const auto last = std::ranges::find_if(
        sentence, [](const Word& word) { return word.as("exception") && follows_exception(word); });
    if (last == sentence.end()) return {};
    auto begin = last;
    while (begin != sentence.begin() && !ends(*(begin - 1))) --begin;
    return {begin, last + 1};
}

bool tells_moment(const Word& word) { return tells_when(word) || is_amount(word) || word.as("any_objective"); }

}

bool is_excepted(const LeftOut& left, std::span<const Word> sentence) {
    return std::ranges::any_of(excepted_in(sentence),
                               [&](const Word& word) { return tells_moment(word) && left.holds(word.text); });
}

bool is_opposite(const LeftOut& left, const std::vector<Word>& sentence) {
    return is_excepted(left, sentence) && without_exception(sentence).size() < sentence.size();
}

bool is_excepted(std::string_view text, std::span<const Word> sentence) {
    const auto first =
        std::ranges::find_if(sentence, [&](const Word& word) { return begins_in(text, word) && !word.as("stop"); });
    const Part excepted = excepted_in(sentence);
    return first != sentence.end() && first >= excepted.begin() && first < excepted.end();
}

void forget_exception(LeftOut& left, std::span<const Word> sentence) {
    const auto says_more = [](const Word& word) { return tells_moment(word) && !word.as("exception"); };
    if (is_excepted(left, sentence) && std::ranges::none_of(words_of_reminder(left.words), says_more))
        left.words.clear();
}

std::vector<Word> without_exception(const std::vector<Word>& sentence) {
    const Part excepted = excepted_in(sentence);
    if (excepted.empty()) return sentence;
    std::vector<Word> rest = sentence;
    std::erase_if(rest, [&](const Word& word) {
        return word.text.data() >= excepted.front().text.data() && word.text.data() <= excepted.back().text.data();
    });
    return std::ranges::any_of(rest, tells_moment) && !says_any(rest, {"no", "forbid"}) ? rest : sentence;
}

}
