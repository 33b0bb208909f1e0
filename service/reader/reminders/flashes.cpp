#include "service/reader/reminders/flashes.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/learned_reminder.hpp"

namespace tarnivel::reader {

bool is_flash(const Word& word) {
    return ascii_equal(word.text, "flashed") || (word.as("spell") && word.as("spell")->value == "flash");
}

bool says_it_is_back(std::span<const Word> part) {
    const auto has_it = [&](const Word& word, const Word& next) {
        return (word.as("has") && (is_flash(next) || one_of(ascii_lower(next.text), {"it", "one"}))) ||
               (one_of(word.text, {"能", "又能", "可以"}) && is_flash(next)) ||
               (word.text == "一" && next.text == "有");
    };
    return std::ranges::adjacent_find(part, has_it) != part.end() || std::ranges::any_of(part, [](const Word& word) {
               // "闪现在 | cd": it isn't back then.
               if (one_of(ascii_lower(word.text), {"cd", "on cd", "cooldown", "on cooldown", "冷却", "在冷却"}))
                   return false;
               return means_any(word, {"ready", "ready_word"}) ||
                      one_of(ascii_lower(word.text), {"again", "returns", "does", "able", "又有", "再有", "有了"});
           });
}

bool has_flash_again(std::span<const Word> when) {
    // "对面中单 | 能 | 闪的时候"
    const auto is_able = [](const Word& word, const Word& next) {
        return (word.as("has") || one_of(ascii_lower(word.text), {"能", "又能", "可以", "can"})) && is_flash(next);
    };
    if (std::ranges::adjacent_find(when, is_able) != when.end() &&
        !says_any(when, {"not", "no", "nobody", "negation", "used"}))
        return true;
    const auto spent = std::ranges::find_if(when, is_flash);
    return spent != when.end() && says_it_is_back({spent + 1, when.end()});
}

void tell_flash_time(std::vector<Word>& when) {
    constexpr double cooldown = 300;
    if (std::ranges::none_of(when, is_flash) || !says_any(when, {"used"})) return;
    for (std::size_t at = 0; at < when.size(); ++at) {
        const bool is_told = (at > 0 && one_of(ascii_lower(when[at - 1].text), {"at", "@"})) ||
                             (at + 1 < when.size() && !is_ascii(when[at].text) && when[at + 1].as("used"));
        if (is_told && when[at].as("moment"))
            when[at].meanings = {{"flash_back_at", fmt::format("{:.0f}", value_in(when[at], "moment") + cooldown)}};
    }
}

bool is_spent_flash(std::string_view text, std::span<const Word> sentence) {
    const auto first = std::ranges::find_if(sentence, [&](const Word& word) { return begins_in(text, word); });
    const bool is_asked = first > sentence.begin() && first != sentence.end() && !first->as("him") &&
                          means_any(*(first - 1), {"ask", "joint", "told"});
    if (is_asked) return false;
    return std::ranges::any_of(sentence, is_flash) && std::all_of(first, sentence.end(), [&](const Word& word) {
               return !begins_in(text, word) || is_flash(word) ||
                      means_any(word, {"used", "fill", "particle", "copula", "him", "person", "has"});
           });
}

}
