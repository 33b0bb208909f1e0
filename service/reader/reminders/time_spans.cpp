#include "service/reader/reminders/time_spans.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/amounts.hpp"
#include "service/reader/language/spelling.hpp"

namespace tarnivel::reader {

namespace {

// "20到30分钟" is one word, that holds two times.
void part_range(std::vector<Word>& when, std::size_t at) {
    constexpr double minute = 60;
    if (!when[at].as("range")) return;
    const std::vector<Piece> pieces = split_pieces(when[at].text);
    const auto first = read_amount(pieces);
    const std::size_t next = first ? first->pieces + 1 : 0;
    const auto last = first && next < pieces.size() ? read_amount(std::span(pieces).subspan(next)) : std::nullopt;
    if (!last || !when[at].text.contains(is_ascii(when[at].text) ? "m" : "分")) return;
    const char *begin = when[at].text.data(), *middle = pieces[next].text.data(), *end = when[at].text.end();
    const auto seconds = [](double minutes) { return fmt::format("{:.0f}", minutes * minute); };
    when[at] = {{begin, middle}, {{"from_minute", seconds(first->value)}}};
    when.insert(when.begin() + static_cast<std::ptrdiff_t>(at) + 1,
                {{middle, end}, {{"to_minute", seconds(last->value)}}});
}

}

void tell_range(std::vector<Word>& when) {
    // "Every minute | until | 14"
    for (std::size_t at = 1; at < when.size(); ++at)
        if (when[at - 1].as("until") && when[at].as("match_minute") && !when[at].as("time")) {
            when[at].meanings = {{"to_minute", std::string(when[at].as("match_minute")->value)}};
            when[at - 1].meanings = {{"fill", ""}};
        }
    const auto minute_of = [](const Word& word) {
        const Meaning* time = word.as("moment") ? word.as("moment") : word.as("match_minute");
        return time ? std::string(time->value) : std::string();
    };
    for (std::size_t at = 0; at < when.size(); ++at) part_range(when, at);
    // "从八分钟 | 开始 | 到十四分钟"
    std::vector<std::size_t> places;
    for (std::size_t at = 0; at < when.size(); ++at)
        if (!one_of(when[at].text, {"开始", "起"})) places.push_back(at);
    for (std::size_t i = 0; i + 2 < places.size(); ++i) {
        const std::size_t at = places[i], joint = places[i + 1], end = places[i + 2];
        const bool begins =
            !is_ascii(when[at].text) || (at > 0 && one_of(ascii_lower(when[at - 1].text), {"between", "from"}));
        const std::string first = minute_of(when[at]), last = minute_of(when[end]);
        const bool is_time = when[end].as("moment") || (is_ascii(when[at].text) && !last.empty());
        if (!begins || first.empty() || !is_time ||
            !one_of(ascii_lower(when[joint].text), {"and", "to", "till", "until", "到", "至"}))
            continue;
        when[at].meanings = {{"from_minute", first}};
        when[joint].meanings = {{"fill", ""}};
        when[end].meanings = {{"to_minute", last}};
    }
}

void tell_time_again(std::vector<Word>& when) {
    const auto minute_of = [](const Word& word) {
        return word.as("moment") ? word.as("moment") : word.as("match_minute");
    };
    const auto first = std::ranges::find_if(when, [&](const Word& word) { return minute_of(word) != nullptr; });
    if (first == when.end()) return;
    for (auto word = first + 1; word != when.end(); ++word) {
        const bool is_later = word + 1 != when.end() && ascii_equal(word[1].text, "later"),
                   is_again = word->as("time") && word + 1 != when.end() &&
                              ((one_of((word - 1)->text, {"过", "再过"}) && one_of(word[1].text, {"再", "又"})) ||
                               (when.end() - word > 2 && one_of(word[1].text, {"后", "以后"}) && word[2].text == "再"));
        if (!word->as("time") || !(is_later || is_again)) continue;
        word->meanings = {{"moment", fmt::format("{:.0f}", parse_f64(minute_of(*first)->value).value_or(0) +
                                                               value_in(*word, "time"))}};
        word[1].meanings = {{"and", ""}};
        // What stands between them belongs to neither.
        when.erase(std::remove_if(first + 1, word, [](const Word& each) { return !each.as("and"); }), word);
        return;
    }
}

void mark_time_of_day(std::vector<Word>& words) {
    const bool is_of_match =
        says_any(words, {"objective", "champion", "role", "structure", "my_structure", "wave", "back", "ward", "item",
                         "category", "plates", "lane", "push", "fight", "game"});
    const auto is_evening = [](const Word& word) { return one_of(word.text, {"今晚", "晚上", "下午", "早上"}); };
    const auto is_of_day = [](const Word& word) { return one_of(ascii_lower(word.text), {"tonight", "pm", "am"}); };
    for (std::size_t at = 0; at < words.size(); ++at) {
        if (!means_any(words[at], {"moment", "match_minute"})) continue;
        const bool is_told =
            (at > 0 && is_evening(words[at - 1])) || (at + 1 < words.size() && is_of_day(words[at + 1]));
        if (is_told || (!is_of_match && ascii_lower(words[at].text).contains(" past ")))
            words[at].plain.push_back({"time_of_day", ""});
    }
}

bool is_never_before(std::span<const Word> when) {
    const auto is_it = [](const Word& word, const Word& next) {
        return (means_any(word, {"not", "no"}) && one_of(ascii_lower(next.text), {"before", "until", "till", "b4"})) ||
               (ascii_equal(word.text, "only") && one_of(ascii_lower(next.text), {"after", "from", "past"}));
    };
    // "20分钟之前 | 不用", "以前 | 不用 | 管", but "14分钟之前 | 不用 | 回城" is a deed.
    const auto none_needed = std::ranges::find_if(when, [](const Word& word) {
        return one_of(word.text, {"不用", "不用管", "别管", "不管", "不用提醒"});
    });
    const bool is_told_off =
        none_needed > when.begin() && none_needed != when.end() && (none_needed - 1)->as("before") &&
        (none_needed + 1 == when.end() || one_of((none_needed + 1)->text, {"管", "说", "提醒", "叫", "喊", "了"}));
    return is_told_off || std::ranges::adjacent_find(when, is_it) != when.end();
}

void tell_earliest(std::vector<Word>& when) {
    for (std::size_t at = 0; at + 2 < when.size(); ++at) {
        const bool is_it = means_any(when[at], {"not", "no"}) &&
                           one_of(ascii_lower(when[at + 1].text), {"before", "b4", "until", "till"});
        if (!is_it || !when[at + 2].as("moment")) continue;
        const std::string from(when[at + 2].as("moment")->value);
        when[at].meanings = when[at + 1].meanings = {{"from_then", ""}};
        when[at + 2].meanings = {{"moment", from}, {"from_minute", from}};
    }
}

}
