#include "service/reader/reminders/wishes.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "service/reader/reminders/advice.hpp"
#include "service/reader/reminders/delays.hpp"
#include "service/reader/reminders/left_out.hpp"
#include "service/reader/reminders/reminder_words.hpp"
#include "service/reader/reminders/said_moment.hpp"
#include "service/reader/reminders/words_to_hear.hpp"

namespace tarnivel::reader {

namespace {

using Part = std::span<const Word>;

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
    const auto times = std::ranges::find_if(words, [](const Word& word) { return word.as("times") != nullptr; });
    auto limit = times;
    while (limit != words.begin() && times != words.end() && (limit - 1)->as("ask")) --limit;
    if (limit == words.begin() || times == words.end()) return 0;
    --limit;
    const std::uint64_t most = parse_u64(times->as("times")->value).value_or(0);
    const bool is_limit =
        one_of(ascii_lower(limit->text), {"最多", "至多", "只", "at most", "no more than", "max", "maximum", "only"});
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
    if (const auto first = std::ranges::adjacent_find(words, is_first_back); first != words.end()) {
        // "Get boots | on my first back"
        auto begin = first;
        while (begin != words.begin() && one_of(ascii_lower((begin - 1)->text), {"my", "the", "on", "at", "in"}))
            --begin;
        for (auto word = begin; word <= first; ++word) word->meanings = {{"clause", ""}};
        settings.most = 1;
    }
    if (const auto delay = take_delay(words)) settings.delay = delay;
    // "Remind me once to recall" names no moment.
    const auto is_once = [](const Word& word, const Word& next) { return word.text == "once" && next.text == "to"; };
    if (const auto once = std::ranges::adjacent_find(words, is_once); once != words.end()) words.erase(once);
    return {std::move(words), settings};
}

}

namespace {

Wish wish_of(Reading reading, const Plain& way, const std::vector<Word>& whole, std::string_view said) {
    WordsToHear words = words_to_hear(reading, way.words, whole, said);
    Wish wish{reading.kind,          std::move(reading.conditions),
              std::move(words.text), way.settings,
              words.heard,           words.are_own,
              reading.sureness,      std::move(reading.evidence)};
    if (wish.conditions.refusal.empty()) wish.conditions.refusal = words.refusal;
    if (!words.why.empty()) wish.conditions.why = words.why;
    // "Tell me if my vision score is under 10 at 15 min": the mere time tells him nothing.
    if (wish.conditions.why == "time_alone" && !wish.has_own_text && wish.conditions.refusal.empty())
        wish.conditions.refusal = "unseen";
    // "When we're aced tell me how long I'm dead": only of somebody who has died it is known.
    // The first whose moment it is tells it, so that is he.
    if (wish.kind == "they_ace" && wish.text.contains("{respawn_in}")) {
        Json phrases = Json::array({"我阵亡"});
        for (const Json& phrase : std::as_const(wish.conditions.phrases).items()) phrases.push(phrase);
        wish.conditions.phrases = std::move(phrases);
    }
    // "When I respawn tell me where their jungler is"
    const bool is_seen = std::ranges::any_of(std::as_const(wish.conditions.phrases).items(),
                                             [](const Json& phrase) { return text_of(phrase).contains("露过头"); });
    if (wish.conditions.why == "jungler_place" && wish.conditions.refusal.empty() && !is_seen)
        wish.conditions.phrases.push("对面打野60秒内在任意区域露过头");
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
    for (Reading& reading : readings) wishes.push_back(wish_of(std::move(reading), way, whole, said));
    return wishes;
}

std::optional<Wish> repeated_advice(std::string_view said) {
    const std::vector<Word> whole = words_of_reminder(said);
    const Plain way = without_settings(whole);
    const std::string_view advice = advice_in(way.words);
    if (advice.empty()) return {};
    auto conditions = moment_of("every", advice, way.words);
    if (!conditions) return {};
    // He hears all of it.
    conditions->left_out = {};
    return wish_of({.kind = "every", .text = advice, .conditions = *std::move(conditions)}, way, whole, said);
}

}
