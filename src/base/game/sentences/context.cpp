#include "base/game/sentences/context.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::sentences {

namespace {

// "My ADC kills" has the same stem as "my ADC was killed".
void tell_killers_from_killed(std::vector<Word>& words) {
    for (Word& word : words)
        if (one_of(ascii_lower(word.text), {"kill", "kills", "gank", "ganks"}))
            std::erase_if(word.meanings, [](const Meaning& meaning) {
                return one_of(meaning.group, {"die", "taken", "fall", "ganked"});
            });
}

void forget(Word& word, Words groups) {
    std::erase_if(word.meanings, [&](const Meaning& meaning) {
        return std::ranges::any_of(groups, [&](std::string_view group) { return meaning.group == group; });
    });
}

// "My tower is falling" and "塔在被推": it still stands.
void tell_happening_from_happened(std::vector<Word>& words) {
    for (std::size_t at = 0; at < words.size(); ++at) {
        const std::string text = ascii_lower(words[at].text);
        const std::string_view last = at > 0 ? words[at - 1].text : "";
        const bool is_going_on = text.starts_with("getting ") || text.starts_with("being ") ||
                                 (text.ends_with("ing") && one_of(last, {"is", "are", "being"})) ||
                                 (text.starts_with("被") && one_of(last, {"在", "正在", "正"}));
        if (is_going_on) forget(words[at], {"fall", "taken", "take", "destroy"});
    }
}

// "Both inhibitors" aren't any one, while "both their mid and their top" are named.
void tell_both_from_any(std::vector<Word>& words) {
    if (says_any(words, {"and"})) return;
    for (Word& word : words)
        if (ascii_equal(word.text, "both")) word.meanings = {{"untold", ""}};
}

// "Every 3 minutes", "before 3 minutes" and "at 3:00" are no time before something else.
void mark_times(std::vector<Word>& words) {
    const bool spawns = says_any(words, {"spawn", "soon"});
    const auto is_there = [](const Word& word) { return one_of(word.text, {"在", "还在", "活着", "在场"}); };
    const bool has_it = std::ranges::any_of(words, is_there);  // "四分钟以后小龙还在"
    for (std::size_t at = 0; at < words.size(); ++at) {
        if (!words[at].as("time")) continue;
        if (at > 0) {
            Word& last = words[at - 1];
            const bool is_limit = is_ascii(last.text) &&
                                  (means_any(last, {"before", "at", "after"}) || (last.text == "within" && !spawns));
            // "Dragon has been up for a minute", but "set a reminder for 8 minutes"
            if (last.text == "for" && at > 1 && !words[at - 2].as("ask"))
                forget(words[at], {"notice", "moment", "match_minute"});
            if (last.as("every")) last.meanings.push_back({"interval", ""});
            if (is_limit) last.meanings.push_back({"limit", ""});
        }
        if (at + 2 >= words.size()) continue;
        const bool is_over = words[at + 2].as("ask") && one_of(words[at + 1].text, {"之前", "以前"});
        const bool is_later =
            has_it && (words[at + 1].as("objective") || one_of(words[at + 1].text, {"后", "之后", "以后"}));
        if (is_over || is_later) words[at + 1].meanings.push_back({"limit", ""});
    }
}

// "Twice a minute", "一分钟两次", "每分钟提醒我两次": the time from one to the next
void tell_intervals_from_times(std::vector<Word>& words) {
    for (std::size_t at = 0; at < words.size(); ++at) {
        const Meaning* times = words[at].as("times");
        const double count = times ? parse_f64(times->value).value_or(1) : 1;
        if (count <= 1) continue;
        std::size_t time = at + 1;
        if (time < words.size() && words[time].as("every")) ++time;
        if (time >= words.size() || !words[time].as("time")) {
            time = at > 0 && words[at - 1].as("ask") ? at - 2 : at - 1;
            if (time >= words.size() || !words[time].as("time")) continue;
        }
        const double seconds = parse_f64(words[time].as("time")->value).value_or(0);
        words[time].meanings = {{"time", fmt::format("{:.0f}", seconds / count)}};
        if (time > at) {
            words[at].meanings = {{"every", ""}};
            words.erase(words.begin() + static_cast<std::ptrdiff_t>(at) + 1,
                        words.begin() + static_cast<std::ptrdiff_t>(time));
            continue;
        }
        words.erase(words.begin() + static_cast<std::ptrdiff_t>(at));
        if (time == 0 || !words[time - 1].as("every"))
            words.insert(words.begin() + static_cast<std::ptrdiff_t>(time),
                         {words[time].text.substr(0, 0), {{"every", ""}}});
    }
}

}

void read_in_context(std::vector<Word>& words) {
    tell_killers_from_killed(words);
    tell_happening_from_happened(words);
    tell_both_from_any(words);
    tell_intervals_from_times(words);
    mark_times(words);
}

}
