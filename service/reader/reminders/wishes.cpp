#include "service/reader/reminders/wishes.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/delays.hpp"
#include "service/reader/reminders/learned_reminder.hpp"
#include "service/reader/reminders/negations.hpp"
#include "service/reader/reminders/reminder_words.hpp"

namespace tarnivel::reader {

namespace {

// "…；冷却两分钟", "… only this game": takes it off the sentence.
bool take_setting(std::vector<Word>& words, Settings& settings) {
    const auto is_any = [](const Word& word) { return means_any(word, {"match_only", "once_only"}); };
    std::size_t end = words.size();
    while (end > 0 && means_any(words[end - 1], {"stop", "polite"})) --end;
    if (end < 2) return false;
    const auto last = words.begin() + static_cast<std::ptrdiff_t>(end) - 1;
    const auto found = is_any(words.front()) ? words.begin() : is_any(*last) ? last : words.end();
    if (found != words.end()) {
        settings.is_for_match |= found->as("match_only") != nullptr;
        if (found->as("once_only")) settings.most = 1;
        words.erase(found);
        return true;
    }
    const Word& kind = *std::prev(last);
    const Meaning* time = last->as("time");
    if (!time || !means_any(kind, {"cooldown", "delay"})) return false;
    (kind.as("delay") ? settings.delay : settings.cooldown) = parse_f64(time->value);
    words.erase(std::prev(last), words.end());
    return true;
}

// "…，最多 | 提醒 | 两次", "… at most | 3 times": takes it off, too.
std::uint64_t take_limit(std::vector<Word>& words) {
    constexpr std::uint64_t highest = 20;
    const auto times = first_of(words, {"times"});
    auto limit = times;
    while (limit != words.begin() && times != words.end() && (limit - 1)->as("ask")) --limit;
    if (limit == words.begin() || times == words.end()) return 0;
    --limit;
    const std::uint64_t most = parse_u64(times->as("times")->value).value_or(0);
    const bool is_limit = reads(*limit, {"最多", "至多", "只", "at most", "no more than", "max", "maximum", "only"});
    if (!is_limit || most < 1 || most > highest) return 0;
    // "最多提醒我 | 两次 | 回家" asks for it as well.
    const auto asks = [](const Word& word) { return word.as("ask") != nullptr; };
    const bool is_asked_elsewhere = std::any_of(words.begin(), limit, asks) || std::any_of(times, words.end(), asks);
    const auto is_part = [&](const Word& word) { return is_asked_elsewhere || !asks(word); };
    words.erase(std::remove_if(limit, times + 1, is_part), times + 1);
    return most;
}

// "30 seconds before the first dragon", "第一条小龙刷了", "their first turret falls": later ones don't count.
bool is_about_first(Part words, const Conditions& conditions) {
    const std::string_view phrase = text_of(conditions.phrases[0]);
    const auto is_first_tower = [](const Word& word) {
        const std::string said = ascii_lower(word.text);
        const bool is_first = said.contains("first") || said.contains("第一") || said.contains("首");
        return word.as("first_tower") || (word.as("which_side") && said.contains("先")) ||  // "哪边先"
               (is_first && means_any(word, {"structure", "my_structure", "enemy_structure", "towers"}));
    };
    if (std::ranges::any_of(words, is_first_tower)) return phrase.contains("被摧毁");
    return std::ranges::any_of(words, [&](const Word& word) {
        const Meaning* objective = word.as("objective");
        if (!objective || !phrase.contains(text_of(reminder_table()["written"]["objective"][objective->value])))
            return false;
        const std::string before = ascii_lower(trim({words.front().text.data(), word.text.data()}));
        return std::ranges::any_of(std::array{"first", "第一条", "第一个", "第一只"}, [&](std::string_view first) {
            return before.ends_with(first) || ascii_lower(word.text).contains(first);
        });
    });
}

// The sentence without what he says beside the moment and the text
struct Plain {
    std::vector<Word> words;
    Settings settings;
};

Plain without_settings(std::vector<Word> words) {
    Settings settings;
    settings.most = take_limit(words);
    while (take_setting(words, settings))
        while (!words.empty() && means_any(words.back(), {"stop", "polite"})) words.pop_back();
    if (std::erase_if(words, [](const Word& word) { return word.as("first_time"); }) > 0) settings.most = 1;
    const auto is_first_back = [](const Word& word, const Word& next) {
        const bool is_order = word.text == "先";  // "先回家": before he does anything else
        return ((word.as("first") && !is_order) || ascii_equal(word.text, "next")) && next.as("back");
    };
    if (std::ranges::adjacent_find(words, is_first_back) != words.end()) settings.most = 1;
    if (const auto delay = take_delay(words)) settings.delay = delay;
    return {std::move(words), settings};
}

// "Stay home | until I have 1300 gold", "no recall | before level 6": by then it is over, and he hears that it's time.
bool is_over_by_then(const Reading& reading, Part sentence) {
    const LeftOut& left = reading.conditions.left_out;
    if (left.is_until && !left.excluded.empty()) return true;
    const bool goes_on = reading.conditions.phrases.to_text().contains("每隔");  // "猥琐点 | 直到六级"
    if (left.held.empty() || goes_on || !one_of(reading.kind, {"gold", "cs", "kills", "level", "at_time"}))
        return false;
    const bool is_forbidden = reading.kind != "at_time" && says_any(sentence, {"forbid", "no"});
    return std::ranges::any_of(sentence, [&](const Word& word) {
        const bool comes_first = word.text.data() <= left.held.front().data();
        return !begins_in(reading.text, word) &&
               ((comes_first && word.as("exception")) ||
                (is_forbidden && comes_first == is_ascii(word.text) && word.as("before") && !word.as("until")));
    });
}

Wish wish_of(Reading reading, const Plain& way, const std::vector<Word>& whole) {
    if (is_over_by_then(reading, way.words)) {
        reading.text = {};
        reading.conditions.left_out.excluded = {};
    }
    std::string text = reading.text.empty() ? "" : with_its_no(whole, reading.text);
    const bool has_own_text = !text.empty();
    Wish wish{reading.kind,     std::move(reading.conditions), std::move(text), way.settings, has_own_text,
              reading.sureness, std::move(reading.evidence)};
    if (wish.conditions.is_for_once || (wish.conditions.refusal.empty() && is_about_first(way.words, wish.conditions)))
        wish.settings.most = 1;
    if (wish.conditions.delay) wish.settings.delay = wish.conditions.delay;
    return wish;
}

}

std::vector<Wish> likely_wishes(std::string_view said) {
    const std::vector<Word> whole = words_of_reminder(said);
    Plain way = without_settings(whole);
    std::vector<Reading> readings = readings_of(way.words);
    const bool is_understood = !readings.empty() && readings.front().conditions.refusal.empty();
    if (!is_understood && way.words.size() < whole.size()) {
        // What he may say beside the reminder may as well be part of it: "这局一完" isn't "only this match".
        way = {whole, {}};
        readings = readings_of(whole);
    }
    std::vector<Wish> wishes;
    for (Reading& reading : readings) wishes.push_back(wish_of(std::move(reading), way, whole));
    return wishes;
}

}
