#include "base/game/sentences/context.hpp"
#include "base/core/text.hpp"

namespace tarnivel::sentences {

namespace {

// "My tower is falling" and "塔在被推": it still stands.
void tell_happening_from_happened(std::vector<Word>& words) {
    for (std::size_t at = 1; at < words.size(); ++at) {
        const std::string_view last = words[at - 1].text, text = words[at].text;
        const bool is_going_on = (text.ends_with("ing") && one_of(last, {"is", "are", "being"})) ||
                                 (text.starts_with("被") && one_of(last, {"在", "正在", "正"}));
        if (is_going_on)
            std::erase_if(words[at].meanings, [](const Meaning& meaning) {
                return one_of(meaning.group, {"fall", "taken", "take", "destroy"});
            });
    }
}

// "Both inhibitors" aren't any one, while "both their mid and their top" are named.
void tell_both_from_any(std::vector<Word>& words) {
    if (says_any(words, {"and"})) return;
    for (Word& word : words)
        if (ascii_equal(word.text, "both")) word.meanings = {{"untold", ""}};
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
    tell_happening_from_happened(words);
    tell_both_from_any(words);
    tell_intervals_from_times(words);
}

}
