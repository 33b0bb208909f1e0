#include "base/game/sentences/reminder_reader.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/delays.hpp"
#include "base/game/sentences/learned_reminder.hpp"
#include "base/game/sentences/moments.hpp"
#include "base/game/sentences/negations.hpp"

namespace tarnivel {

namespace {

using namespace sentences;

using Part = std::span<const Word>;

// How often and how long, which is said beside the reminder itself
struct Settings {
    std::optional<double> cooldown, delay;
    bool is_for_match = false, is_for_once = false;
};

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

// "Baron’s up" is English, whatever its apostrophe is.
std::string_view language_of(std::string_view said) {
    constexpr char32_t first_chinese = 0x2E80;
    const auto all = characters(said);
    return std::ranges::any_of(all, [](char32_t c) { return c >= first_chinese; }) ? "zh" : "en";
}

// The player is told what he can say instead.
Json refused(std::string_view why, std::string_view said) {
    return Json::object({{"schemaVersion", "coach_reminder_parse_v2"},
                         {"kind", "clarify"},
                         {"reason", "self_check_failed"},
                         {"message", reminder_table()["refusals"][why][language_of(said)]}});
}

// Why nobody can know when that is: a key of the table's texts
std::string_view why_unknown(const std::vector<Word>& words) {
    const auto is_from_now = [](const Word& word, const Word& next) {
        return (ascii_equal(word.text, "in") && next.as("time")) ||
               (word.as("time") && one_of(ascii_lower(next.text), {"from", "from now", "later", "后", "之后", "以后"}));
    };
    if (std::ranges::adjacent_find(words, is_from_now) != words.end()) return "from_now";
    const auto is_spell = [](const Word& word) { return word.as("spell") != nullptr; };
    const auto spell = std::ranges::find_if(words, is_spell);
    if (spell == words.end()) return "unseen";
    // "点燃好了叫我杀他" is about the player's own.
    const bool is_theirs = says_any({words.begin(), spell}, {"foe", "champion"});
    if (is_theirs) return spell->as("spell")->value == "flash" ? "unseen" : "other_spells";
    return "own_spells";
}

// When the reminder is due; nothing where he wants none, or it can't be told when.
std::optional<Conditions> moment_of(const LearnedReminder& learned, const std::vector<Word>& words, WrittenIn place) {
    constexpr double worth_asking = 0.25, surely = 0.8;
    if (learned.kind == "no_reminder" || learned.sureness < worth_asking) return {};
    if (learned.kind != "cant") return conditions_of(learned, words);
    // Who writes where reminders are made hears why there is none; elsewhere it may be talk.
    if (place == WrittenIn::talk && (!says_any(words, {"ask"}) || learned.sureness < surely)) return {};
    Conditions none;
    none.refusal = why_unknown(words);
    return none;
}

bool may_be_reminder(std::string_view said, Part words) {
    constexpr std::size_t most_words = 50;  // nobody says more for one reminder, and all ways to part them are tried
    const bool asks = trim(said).ends_with('?') || trim(said).ends_with("？");
    return words.size() <= most_words && (!asks || says_any(words, {"ask"}));
}

std::string capitalized(std::string_view text) { return ascii_upper(text.substr(0, 1)) + std::string(text.substr(1)); }

struct Wish {
    Conditions conditions;
    std::string text;
    Settings settings;
    bool has_own_text = false;
};

std::optional<Wish> understand(std::string_view said, WrittenIn place) {
    std::vector<Word> words = words_of_reminder(said);
    if (!may_be_reminder(said, words) || wants_silence(words)) return {};
    const std::vector<Word> whole = words;
    Settings settings;
    while (take_setting(words, settings))
        while (!words.empty() && means_any(words.back(), {"stop", "polite"})) words.pop_back();
    if (const auto delay = take_delay(words)) settings.delay = delay;
    settings.is_for_once |= std::erase_if(words, [](const Word& word) { return word.as("first_time"); }) > 0;
    // "Remind me once to recall" names no moment.
    const auto is_once = [](const Word& word, const Word& next) { return word.text == "once" && next.text == "to"; };
    if (const auto once = std::ranges::adjacent_find(words, is_once); once != words.end()) words.erase(once);
    LearnedReminder learned = recognize_reminder(words, place);
    auto conditions = moment_of(learned, words, place);
    if (!conditions && words.size() < whole.size()) {  // "这局一完" isn't "only this match"
        settings = {};
        words = whole;
        learned = recognize_reminder(words, place);
        conditions = moment_of(learned, words, place);
    }
    if (!conditions) return {};
    settings.is_for_once |= conditions->refusal.empty() && is_about_first(words, *conditions);
    std::string text = with_its_no(whole, learned.text);
    const bool has_own_text = !text.empty();
    if (!has_own_text) text = usual_text(learned.kind, words, language_of(said));
    return Wish{*std::move(conditions), std::move(text), settings, has_own_text};
}

}

std::optional<Json> read_reminder(const Json& question) {
    const std::string_view said = text_of(question["text"]);
    const bool is_playing = text_of(question["mode"]) == "in_game";
    auto wish = understand(said, is_playing ? WrittenIn::talk : WrittenIn::editor);
    if (!wish) return {};
    Conditions& conditions = wish->conditions;
    const Settings& settings = wish->settings;
    if (!conditions.refusal.empty()) return refused(conditions.refusal, said);
    const bool is_open = !conditions.missing.empty();
    // Who plays can't be asked for a number.
    if (is_open && is_playing) return {};
    Json reminder = Json::object({{"conditions", std::move(conditions.phrases)},
                                  {"operator", conditions.joined.empty() ? Json() : Json(conditions.joined)},
                                  {"text", capitalized(wish->text)},
                                  {"sessionOnly", settings.is_for_match}});
    if (settings.cooldown) reminder.set("cooldown", static_cast<std::uint64_t>(*settings.cooldown));
    if (settings.delay) reminder.set("delay", static_cast<std::uint64_t>(*settings.delay));
    if (settings.is_for_once) reminder.set("maxPerGame", 1);
    Json answer = Json::object({{"schemaVersion", "coach_reminder_parse_v2"},
                                {"kind", is_open ? "clarify" : "composed"},
                                {"spec", std::move(reminder)}});
    if (is_open) answer.set("missing", std::move(conditions.missing));
    return answer;
}

bool orders_reminder(std::string_view text) {
    // "Back when I have 1300 gold" is one without being asked for; "enemy mid no Flash" has nothing for him to hear.
    const auto wish = understand(text, WrittenIn::editor);
    if (!wish || text_of(wish->conditions.phrases[0]).starts_with(perhaps)) return false;
    return (wish->has_own_text && wish->conditions.refusal.empty()) || asks_for_reminder(text);
}

bool asks_for_reminder(std::string_view text) {
    const std::vector<Word> words = words_of_reminder(text);
    return may_be_reminder(text, words) && recognize_reminder(words, WrittenIn::talk).kind != "no_reminder";
}

}
