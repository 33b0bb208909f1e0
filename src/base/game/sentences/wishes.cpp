#include "base/game/sentences/wishes.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/asked_facts.hpp"
#include "base/game/sentences/delays.hpp"
#include "base/game/sentences/left_out.hpp"
#include "base/game/sentences/negations.hpp"
#include "base/game/sentences/reminder_reader.hpp"

namespace tarnivel::sentences {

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
        settings.is_for_once |= found->as("once_only") != nullptr;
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

// "30 seconds before the first dragon", "第一条小龙刷了": later ones don't count.
bool is_about_first(Part words, const Conditions& conditions) {
    const std::string_view phrase = text_of(conditions.phrases[0]);
    if (phrase == "防御塔被摧毁") return true;  // "the first tower"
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

// "…, otherwise I go and fight her" is what he shouldn't do.
bool is_threat(std::string_view text, const std::vector<Word>& words) {
    bool is_after = false;
    for (const Word& word : words) {
        if (word.as("otherwise")) is_after = true;
        if (means_any(word, {"stop", "ask"})) is_after = false;
        if (begins_in(text, word)) return is_after;
    }
    return false;
}

// "Take plates, got it?", "换去中路吗，辛苦了": without what is said to the program
std::string_view without_courtesies(std::string_view text, const std::vector<Word>& words) {
    for (auto word = words.rbegin(); word != words.rend(); ++word) {
        if (!begins_in(text, *word)) continue;
        if (!means_any(*word, {"polite", "stop", "ask"}) || word->text.data() == text.data()) break;
        text = {text.data(), word->text.data()};
    }
    for (const std::string_view mark : {"：", ":"})
        if (text.starts_with(mark)) text.remove_prefix(mark.size());
    return trim(text);
}

// "When their jungler shows, tell me | where he is": his own question is no answer to him.
bool is_mere_question(std::string_view text, const std::vector<Word>& words) {
    const auto is_said = [&](Words groups, bool is_among) {
        return std::ranges::any_of(
            words, [&](const Word& word) { return begins_in(text, word) && means_any(word, groups) == is_among; });
    };
    return is_said({"question"}, true) &&
           !is_said({"question", "him", "role", "champion", "copula", "fill", "particle"}, false);
}

// "Then", "about it": he said what he wants to hear elsewhere.
bool says_nothing(std::string_view text, std::string_view kind, const std::vector<Word>& words) {
    // "Where's jungler, every 30 seconds": that he wants to ask himself.
    return (kind != "every" && is_mere_question(text, words)) ||
           one_of(ascii_lower(text), {"now", "just now", "not to", "in the shop", "in base", "位置"}) ||
           std::ranges::none_of(words, [&](const Word& word) {
               return begins_in(text, word) &&
                      (word.meanings.empty() || !means_any(word, {"then", "him", "told", "joint", "stop", "polite",
                                                                  "clause", "self", "ask", "particle"}));
           });
}

// "Don't fight | before dragon": that is when he wants to hear it.
bool is_monster_near(const Word& before, const std::vector<Word>& when) {
    return std::ranges::any_of(
        when, [&](const Word& word) { return word.as("objective") && word.text.data() > before.text.data(); });
}

// "No recall till I have 1300 gold, tell me then": what holds until then is no longer so when it comes.
bool holds_until(std::string_view kind, std::string_view text, const std::vector<Word>& words) {
    // These are watched as long as they last.
    if (text.empty() || one_of(kind, {"before_level", "until_time", "every", several})) return false;
    const std::vector<Word> when = without_text(text, words);
    const bool is_forbidden = says_any(words_of_reminder(with_its_no(words, text)), {"no"});
    const auto follows = [&](const Word& word) { return word.text.data() >= text.end(); };
    return std::any_of(std::ranges::find_if(when, follows), when.end(), [&](const Word& word) {
        const bool is_before = one_of(ascii_lower(word.text), {"before", "b4", "前", "之前", "以前"});
        return word.as("until") || (is_forbidden && is_before && !is_monster_near(word, when));
    });
}

// "If I haven't bought boots by 10", "十分钟了我还没买鞋": he is asked, as nobody sees whether he has.
std::string ask_whether_done(std::span<const Word> words, std::string_view language) {
    const auto denies = [](const Word& word) { return word.as("negation") != nullptr; };
    const auto no = std::ranges::find_if(words, denies);
    const auto begin = std::find_if_not(no, words.end(), denies);
    const auto end = std::find_if(begin, words.end(), [](const Word& word) {
        return means_any(word, {"ask", "then", "stop", "time", "moment", "clause", "when", "told"}) ||
               one_of(ascii_lower(word.text), {"by", "at", "for", "in", "before", "yet", "after"});
    });
    if (begin == end) return "";
    std::string_view deed(begin->text.data(), (end - 1)->text.end());
    if (deed.ends_with("了")) deed.remove_suffix(std::string_view("了").size());
    if (language == "zh") return fmt::format("{}了吗？", deed);
    const std::string denied = ascii_lower(no->text);
    const bool has_done = denied.starts_with("ha");
    if (!has_done && !denied.starts_with("do") && !denied.starts_with("did")) return "";  // "without boots"
    return fmt::format("{} you {}?", has_done ? "Have" : "Do", deed);
}

// "两千块还不回家就骂我": what he still hasn't done is what he wants to hear.
std::string without_undone(std::string text, std::string_view said) {
    constexpr std::string_view still = "还";
    const std::string deed = text.starts_with(still) ? text.substr(still.size()) : text;
    for (const std::string_view no : {"不", "没有", "没"})
        if (deed.starts_with(no) && deed.size() > no.size() && said.contains(fmt::format("{}{}", still, deed)))
            return deed.substr(no.size());
    return text;
}

// The sentence without what he says beside the moment and the text
struct Plain {
    std::vector<Word> words;
    Settings settings;
};

Plain without_settings(std::vector<Word> words) {
    Settings settings;
    while (take_setting(words, settings))
        while (!words.empty() && means_any(words.back(), {"stop", "polite"})) words.pop_back();
    settings.is_for_once |= std::erase_if(words, [](const Word& word) { return word.as("first_time"); }) > 0;
    const auto is_first_back = [](const Word& word, const Word& next) {
        return (word.as("first") || ascii_equal(word.text, "next")) && next.as("back");
    };
    if (const auto first = std::ranges::adjacent_find(words, is_first_back); first != words.end()) {
        words.erase(first);
        settings.is_for_once = true;
    }
    if (const auto delay = take_delay(words)) settings.delay = delay;
    // "Remind me once to recall" names no moment.
    const auto is_once = [](const Word& word, const Word& next) { return word.text == "once" && next.text == "to"; };
    if (const auto once = std::ranges::adjacent_find(words, is_once); once != words.end()) words.erase(once);
    return {std::move(words), settings};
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
    for (Reading& reading : readings) {
        std::string_view heard = reading.text;
        if (says_nothing(heard, reading.kind, way.words) || is_threat(heard, way.words) ||
            holds_until(reading.kind, heard, way.words))
            heard = {};
        Wish wish{reading.kind,     std::move(reading.conditions), "", way.settings, heard, false,
                  reading.sureness, std::move(reading.evidence)};
        const auto fact = fact_asked(reading.kind, heard, whole, language_of(said));
        if (fact && fact->text.empty() && wish.conditions.refusal.empty()) wish.conditions.refusal = "fixed_words";
        if (fact && !fact->why.empty()) wish.conditions.why = fact->why;
        wish.text = fact ? fact->text : without_undone(with_its_no(whole, without_courtesies(heard, whole)), said);
        wish.has_own_text = !wish.text.empty();
        // Of what only he has said it is named, as the item that he can buy: the moment itself wouldn't tell.
        const std::string_view why = wish.conditions.why;
        const bool is_named = reminder_table()["kinds"].contains(why),
                   is_one = wish.conditions.phrases.size() == 1 || wish.conditions.joined == "and";
        if (!wish.has_own_text) {
            const std::string_view usual = is_named                      ? why
                                           : says_any(whole, {"praise"}) ? "praise"
                                           : is_one                      ? reading.kind
                                                                         : several;
            wish.text = usual_text(usual, way.words, language_of(said));
            wish.has_own_text = usual == "praise";
        }
        wish.has_own_text |= is_named;
        if (!wish.has_own_text && one_of(why, {"not_done", "since_last"}))
            if (std::string asked = ask_whether_done(way.words, language_of(said)); !asked.empty()) {
                wish.text = std::move(asked);
                wish.has_own_text = true;
            }
        wish.settings.is_for_once |= wish.conditions.refusal.empty() && is_about_first(way.words, wish.conditions);
        if (wish.conditions.delay) wish.settings.delay = wish.conditions.delay;
        wishes.push_back(std::move(wish));
    }
    return wishes;
}

}
