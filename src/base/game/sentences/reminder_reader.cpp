#include "base/game/sentences/reminder_reader.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/delays.hpp"
#include "base/game/sentences/negations.hpp"
#include "base/game/sentences/said_moment.hpp"

namespace tarnivel {

// "Baron’s up" is English, whatever its apostrophe is.
std::string_view language_of(std::string_view said) {
    constexpr char32_t first_chinese = 0x2E80;
    const auto all = characters(said);
    return std::ranges::any_of(all, [](char32_t c) { return c >= first_chinese; }) ? "zh" : "en";
}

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

// The player is told what he can say instead.
Json refused(std::string_view why, std::string_view said) {
    return Json::object({{"schemaVersion", "coach_reminder_parse_v2"},
                         {"kind", "clarify"},
                         {"reason", "self_check_failed"},
                         {"message", reminder_table()["refusals"][why][language_of(said)]}});
}

std::optional<Conditions> likely_moment(LearnedReminder& learned, const std::vector<Word>& words, WrittenIn place) {
    // Nothing can be made of guesses below the first. Half of what seemed unknowable less surely than `likely` wasn't.
    // What is said in a match may be talk, so there it takes more.
    constexpr double worth_asking = 0.25, likely = 0.6, surely = 0.8;
    const auto says_something = [&](const Word& word) { return !word.as("ask") && names_something({&word, 1}); };
    if (learned.kind == "no_reminder" || learned.sureness < worth_asking) return {};
    if (learned.text.empty() && std::ranges::none_of(words, says_something)) return {};
    // Who writes where reminders are made hears why there is none; elsewhere it may be talk.
    const bool may_be_talk = place == WrittenIn::talk && (!says_any(words, {"ask"}) || learned.sureness < surely);
    if (learned.kind == "cant" && may_be_talk) return {};
    if (learned.kind == "cant" && learned.sureness < likely) {
        const LearnedReminder known = known_moment(learned, words);
        auto conditions = known.kind == "cant" ? std::nullopt : conditions_of(known, words);
        if (conditions) {
            learned = known;
            return conditions;
        }
    }
    auto conditions = conditions_of(learned, words);
    if (conditions || may_be_talk) return conditions;
    if (learned.kind == "no_flash")
        learned.kind = "cant";  // "no flash, no pushing" is about his own
    else
        learned = known_moment(learned, words);  // he is asked whether it is the next likeliest
    return conditions_of(learned, words);
}

// "By 8 minutes", but "for 5 minutes", "before 5 minutes" and "dragon spawns at 5 minutes"
bool names_one_time(Part words) {
    constexpr double least = 60;
    const auto is_moment = [](const Word& word) { return word.as("moment") != nullptr; };
    const auto time = std::ranges::find_if(words, is_moment);
    if (time == words.end() || std::count_if(time, words.end(), is_moment) > 1 || says_any(words, {"objective"}))
        return false;
    const bool lasts =
        time != words.begin() && (one_of(ascii_lower((time - 1)->text), {"for", "in", "within", "超过", "差"}) ||
                                  means_any(*(time - 1), {"every", "before"}));
    const bool is_before = time + 1 != words.end() && (time + 1)->as("before");
    return !lasts && !is_before && parse_f64(time->as("moment")->value).value_or(0) >= least;
}

// When the reminder is due; nothing where he wants none, or it can't be told when.
std::optional<Conditions> moment_of(LearnedReminder& learned, const std::vector<Word>& words, WrittenIn place) {
    auto conditions = likely_moment(learned, words, place);
    const bool is_known = conditions && conditions->refusal != "unseen";
    if (is_known || place == WrittenIn::talk || learned.kind == "no_reminder") return conditions;
    // "If I haven't been in base by 8 minutes": the time that he names is nearer than nothing, and he is asked.
    LearnedReminder timed{"at_time", 0, learned.text};
    if (!names_one_time(without_text(timed, words))) return conditions;
    auto nearest = conditions_of(timed, words);
    if (!nearest || !nearest->refusal.empty()) return conditions;
    learned = timed;
    return nearest;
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

// "That I have an | ultimate"
std::string_view with_its_noun(std::string_view text, const std::vector<Word>& words) {
    const auto next = std::ranges::find_if(words, [&](const Word& word) { return word.text.data() >= text.end(); });
    const bool is_cut = !text.empty() && next > words.begin() && next != words.end() &&
                        one_of(ascii_lower((next - 1)->text), {"a", "an", "the", "my", "to", "of", "in"});
    return is_cut ? std::string_view(text.data(), next->text.end()) : text;
}

// "Take plates, got it?", "换去中路吗，辛苦了": without what is said to the program
std::string_view without_courtesies(std::string_view text, const std::vector<Word>& words) {
    for (auto word = words.rbegin(); word != words.rend(); ++word) {
        if (!begins_in(text, *word)) continue;
        if (!means_any(*word, {"polite", "stop", "ask"}) || word->text.data() == text.data()) break;
        text = {text.data(), word->text.data()};
    }
    return trim(text);
}

// "Then", "about it": he said what he wants to hear elsewhere.
bool says_nothing(std::string_view text, const std::vector<Word>& words) {
    return one_of(ascii_lower(text), {"now", "just now", "not to", "in the shop", "in base"}) ||
           std::ranges::none_of(words, [&](const Word& word) {
               return begins_in(text, word) &&
                      (word.meanings.empty() || !means_any(word, {"then", "him", "told", "joint", "stop", "polite",
                                                                  "clause", "self", "ask", "particle"}));
           });
}

std::string first_phrase(const Conditions& conditions) {
    return replace_all(std::string(text_of(conditions.phrases[0])), perhaps, "");
}

// At a mere time there must be something for him to hear, if only "grubs" in "6 min grubs, remind me at 5:40".
void find_missing_text(LearnedReminder& learned, std::optional<Conditions>& conditions,
                       const std::vector<Word>& words) {
    if (says_nothing(learned.text, words) || is_threat(learned.text, words)) learned.text = {};
    if (!conditions || !learned.text.empty() || !one_of(learned.kind, {"every", "at_time", "until_time", "cant"}))
        return;
    LearnedReminder other = learned;
    other.text = likeliest_text(words);
    auto same = conditions_of(other, words);
    if (!same || first_phrase(*same) != first_phrase(*conditions)) return;
    learned = other;
    conditions = std::move(same);
}

// What the player is told with the question whether that is what he means
std::string doubt_about(const Conditions& conditions, std::string_view language) {
    const Json& texts = reminder_table()["refusals"];
    if (!conditions.why.empty()) return std::string(text_of(texts[conditions.why][language]));
    if (conditions.left_out.empty()) return "";
    constexpr std::size_t longest = 40;
    const bool is_long = count_characters(conditions.left_out) > longest;
    const std::string words = clip_text(conditions.left_out, longest) + (is_long ? "…" : "");
    return replace_all(std::string(text_of(texts["left_out"][language])), "{words}", words);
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
    const auto is_first_back = [](const Word& word, const Word& next) {
        return (word.as("first") || ascii_equal(word.text, "next")) && next.as("back");
    };
    if (const auto first = std::ranges::adjacent_find(words, is_first_back); first != words.end()) {
        words.erase(first);
        settings.is_for_once = true;
    }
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
    find_missing_text(learned, conditions, words);
    if (!conditions) return {};
    settings.is_for_once |= conditions->refusal.empty() && is_about_first(words, *conditions);
    if (conditions->delay) settings.delay = conditions->delay;
    std::string text = with_its_no(whole, without_courtesies(with_its_noun(learned.text, whole), whole));
    const bool has_own_text = !text.empty();
    if (!has_own_text) text = usual_text(learned.kind, words, language_of(said));
    return Wish{*std::move(conditions), std::move(text), settings, has_own_text};
}

}

std::optional<Json> read_reminder(const Json& question) {
    const std::string_view said = text_of(question["text"]);
    const bool is_playing = text_of(question["mode"]) == "in_game";
    auto wish = understand(said, is_playing ? WrittenIn::talk : WrittenIn::editor);
    if (!wish && !is_playing && wants_silence(words_of_reminder(said))) return refused("silence", said);
    if (!wish) return {};
    Conditions& conditions = wish->conditions;
    const Settings& settings = wish->settings;
    if (conditions.refusal == "unseen" && wish->has_own_text && !is_playing) {
        conditions = Conditions();
        conditions.why = "unseen";
    }
    if (!conditions.refusal.empty()) return refused(conditions.refusal, said);
    const bool is_open = !conditions.missing.empty();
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
    if (!wish->has_own_text) answer.set("defaultFields", Json::array({"text"}));
    if (is_open) answer.set("missing", std::move(conditions.missing));
    if (std::string doubt = doubt_about(conditions, language_of(said)); !doubt.empty()) answer.set("message", doubt);
    return answer;
}

std::string with_his_no(std::string_view sentence, std::string text) {
    const std::size_t at = ascii_lower(sentence).find(ascii_lower(text));
    if (text.empty() || at == std::string::npos) return text;
    const std::string_view found = sentence.substr(at, text.size());
    const std::string heard = with_its_no(words_of_reminder(sentence), found);
    return heard.empty() || heard == found ? text : capitalized(heard);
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
