#include "service/reader/reminders/delays.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "service/reader/reminders/filling.hpp"

namespace tarnivel::reader {

namespace {

bool happens(const Word& word) {
    return means_any(word, {"die", "respawn", "spawn", "taken", "take", "fall", "destroy", "back", "leave", "in_tower",
                            "kill", "back_in_lane", "first_blood"}) &&
           !means_any(word, {"enough", "into", "at", "missing", "when"});
}

// "Four minutes | later", "两分钟 | 后", but "10 minutes | after the start" is a time of the match.
bool is_followed(Part before, Part rest) {
    if (rest.empty()) return false;
    const std::string next = ascii_lower(rest.front().text);
    if (one_of(next, {"later", "afterwards", "after that", "后", "之后", "以后", "过后"}))
        return std::ranges::any_of(before, happens);
    const auto event = std::ranges::find_if(rest.subspan(1), [](const Word& word) { return !word.as("fill"); });
    return next.starts_with("after") && event != rest.end() &&
           !means_any(*event, {"game", "start", "ask", "time", "stop"});
}

// "死了以后再过 | 四分钟", "我复活了 | 二十秒，提醒我"
bool is_preceded(Part before, Part rest) {
    if (std::ranges::none_of(before, happens)) return false;
    // "小龙刷了 | 30秒 | 还没人打就喊我去"
    const bool ends = rest.empty() || means_any(rest.front(), {"ask", "then", "stop", "negation"});
    return reads(before.back(), {"过", "再过", "过个"}) ||
           (ends && (reads(before.back(), {"后", "之后", "以后"}) ||
                     (happens(before.back()) &&
                      (before.back().text.ends_with("了") || (!rest.empty() && rest.front().as("negation"))))));
}

}

std::optional<double> take_delay(std::vector<Word>& words) {
    if (std::ranges::none_of(words, happens)) return {};
    for (std::size_t at = 0; at < words.size(); ++at) {
        const Meaning* time = words[at].as("time");
        const Part all = words;
        // "Every | minute | after we take it"
        const bool is_repeated = at > 0 && is_interval(words[at - 1], words[at]);
        if (!time || is_repeated ||
            (!is_followed(all.first(at), all.subspan(at + 1)) && !is_preceded(all.first(at), all.subspan(at + 1))))
            continue;
        const auto seconds = parse_f64(time->value);
        const auto place = words.begin() + static_cast<std::ptrdiff_t>(at);
        // "过 | 一分钟 | 还没放 | 就叫我": what he hasn't done by then
        auto undone = place + 1;
        if (undone != words.end() && undone->text.starts_with("还"))
            while (undone != words.end() && !means_any(*undone, {"then", "ask", "stop"})) ++undone;
        words.erase(place + 1, undone);
        const bool says_later = at + 1 < words.size() && reads(words[at + 1], {"later", "afterwards", "after that"});
        words.erase(place, place + (says_later ? 2 : 1));
        return seconds;
    }
    return {};
}

}
