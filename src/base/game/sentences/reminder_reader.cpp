#include "base/game/sentences/reminder_reader.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/sentences/comparisons.hpp"
#include "base/game/sentences/context.hpp"
#include "base/game/sentences/delays.hpp"
#include "base/game/sentences/learned_reminder.hpp"
#include "base/game/sentences/moments.hpp"
#include "base/game/sentences/negations.hpp"

namespace tarnivel {

namespace {

using namespace sentences;

using Part = std::span<const Word>;

struct Reading {
    Conditions conditions;
    std::string_view text;    // what he wants to hear
    bool is_command = false;  // it says what to do
    bool is_set_apart = false;
};

// Without what stands around a part and says nothing
Part trimmed(Part part, Words at_start, Words at_end) {
    while (!part.empty() && means_any(part.front(), at_start)) part = part.subspan(1);
    while (!part.empty() && means_any(part.back(), at_end)) part = part.first(part.size() - 1);
    return part;
}
Part condition_part(Part part) {
    return trimmed(part, {"stop", "please", "polite", "when", "joint"},
                   {"stop", "please", "polite", "then", "particle"});
}
Part action_part(Part part) {
    return trimmed(part, {"stop", "please", "polite", "then", "joint", "particle"}, {"stop", "polite"});
}

std::string_view said_in(Part part) {
    return part.empty() ? std::string_view() : std::string_view(part.front().text.data(), part.back().text.end());
}

// When, and what to do then, in either order
struct Halves {
    Part when, action;
    int signs = 0;              // how plainly the one is set off from the other
    bool is_set_apart = false;  // by a mark or a word between them
    bool is_set_off = false;    // by "remind me" or "when", after which anything may follow
};

bool begins_condition(Part part) {
    return !part.empty() && means_any(part.front(), {"when", "every", "often", "before", "at", "time", "level", "gold",
                                                     "gold_word", "low"});
}

// "提前一分钟提醒我小龙": what the moment belongs to is said only in the other half.
std::optional<Conditions> read_before(Part when, Part action) {
    const auto objective = std::ranges::find_if(action, [](const Word& word) { return word.as("objective"); });
    const bool says_what = action.size() == 1 || action.front().as("do");
    if (objective == action.end() || !says_what || !says_any(when, {"before"}) || says_any(action, {"stop"})) return {};
    std::vector<Word> words(when.begin(), when.end());
    words.push_back(*objective);
    return read_conditions(words);
}

// "Gank Syndra when she has no flash": whom a pronoun means is said before, or in the other half.
std::optional<Conditions> read_with_names(Part when, Part action, Strictness strictness = Strictness::strict) {
    const auto is_pronoun = [](const Word& word) { return word.as("him") != nullptr; };
    std::vector<Word> words(when.begin(), when.end());
    const auto pronoun = std::ranges::find_if(words, is_pronoun);
    if (pronoun == words.end()) return read_conditions(when, strictness);
    const bool is_thing = ascii_lower(pronoun->text).starts_with("it");
    const auto names = [&](const Word& word) {
        return word.as("objective") || (!is_thing && word.as("foe") && !is_pronoun(word));
    };
    // "Call our jungler when he has no Flash" is about another one.
    const bool is_summoned = action.size() > 1 && action.front().as("summon");
    auto named = is_summoned ? action.end() : std::ranges::find_if(action, names);
    if (named == action.end() && !is_summoned && !is_thing)  // "Heal my ADC when he …"
        named = std::ranges::find_if(action, [](const Word& word) { return word.as("mate"); });
    if (std::ranges::any_of(words, names))
        words.erase(pronoun);
    else if (named != action.end())
        *pronoun = *named;
    return read_conditions(words, strictness);
}

Reading reading_of(Conditions conditions, Part action) {
    return {std::move(conditions), said_in(action), means_any(action.front(), {"do", "back"})};
}

// Where nothing sets it off, an action can't begin with what belongs to the moment before it, as in "3 kills | ahead":
// then not all of that was understood.
bool is_action(const Halves& halves) {
    const Part said = trimmed(halves.action, {"stop"}, {"stop", "polite"}), action = action_part(said);
    const bool is_only_name = action.size() == 1 && action.front().as("person") && !action.front().as("lane");
    if (action.empty() || is_only_name) return false;
    // "At 10 | , 15 and 20 minutes", "at 7 | and at 13"
    const Part first_two = action.first(std::min<std::size_t>(2, action.size()));
    if (says_any(first_two, {"and", "or"}) && says_any(first_two, {"number", "time", "level", "at"})) return false;
    const bool is_first = !halves.when.empty() && action.front().text.data() < halves.when.front().text.data();
    // "5 minutes before the game | reaches 30 minutes", "until I have | 1300 gold"
    const Part said_last = trimmed(action, {}, {"fill", "game", "self", "enough"});
    const bool ends_in_moment = !said_last.empty() && said_last.back().as("before");
    // "With less than | 1000 gold"
    const bool is_compared = is_first && means_any(action.back(), {"low", "less", "more"}) &&
                             means_any(halves.when.front(), {"gold", "number", "level", "percent", "time"});
    const bool is_saved = is_first && action.back().as("saving") && halves.when.front().as("gold");
    if (is_compared || is_saved || (is_first && ends_in_moment)) return false;
    const bool has_clause = std::ranges::any_of(action, [](const Word& word) { return word.as("clause"); });
    const Part when = condition_part(halves.when);
    const bool is_plain = halves.is_set_off || (!when.empty() && when.front().as("every"));
    if (has_clause && !is_plain) return false;
    const bool is_told = said.size() > 1 && (said.front().text == "to" || (is_first && said.front().text == "be"));
    if (is_told || action.front().as("do")) return true;
    const bool goes_on = means_any(action.front(), {"when", "every", "before", "and", "or"});
    if (goes_on || halves.is_set_off) return !goes_on;
    return !means_any(action.front(), {"after", "in", "left", "low", "spawn", "missing", "behind", "ahead", "time",
                                       "level", "gold", "cs", "percent", "at", "copula"});
}

std::optional<Reading> read_halves(const Halves& halves) {
    if (!is_action(halves)) return {};
    const Part when = condition_part(halves.when), action = action_part(halves.action);
    auto conditions = read_with_names(when, action);
    if (!conditions) conditions = read_before(when, action);
    if (!conditions && (halves.is_set_off || halves.is_set_apart))
        conditions = read_with_names(when, action, Strictness::lenient);
    return conditions ? std::optional(reading_of(*std::move(conditions), action)) : std::nullopt;
}

std::optional<Reading> split_plain(Part words, int least_signs) {
    std::optional<Reading> best, refused;
    int most = least_signs - 1;
    if (words.size() < 2) return {};
    const auto consider = [&](const Halves& halves) {
        if (halves.signs <= most) return;
        auto reading = read_halves(halves);
        if (!reading || (halves.signs == 0 && reading->conditions.needs_sign)) return;
        if (!reading->conditions.refusal.empty()) {
            refused = std::move(reading);  // another way to part the words may make sense
            return;
        }
        best = std::move(reading);
        best->is_set_apart = halves.is_set_apart || halves.is_set_off || halves.signs > 1;
        most = halves.signs;
    };
    for (std::size_t end = words.size() - 1; end > 0; --end) {
        const Part when = words.first(end), action = words.subspan(end);
        if (when.back().as("fill")) continue;
        const bool has_amount =
            says_any(when, {"level", "gold", "percent"}) || (says_any(when, {"objective"}) && says_any(when, {"time"}));
        const bool is_set_apart = means_any(action.front(), {"then", "stop"});
        consider({.when = when,
                  .action = action,
                  .signs = (begins_condition(when) || has_amount) + is_set_apart,
                  .is_set_apart = is_set_apart});
    }
    for (std::size_t begin = 1; begin < words.size(); ++begin) {
        const Part when = words.subspan(begin);
        consider({.when = when,
                  .action = words.first(begin),
                  .signs = 2 * begins_condition(when) + (words[begin - 1].as("stop") != nullptr),
                  .is_set_off = when.front().as("clause") != nullptr});
    }
    return best ? std::move(best) : std::move(refused);
}

// A reminder that says nothing but when tells just that.
std::optional<Reading> read_alone(Part words, Strictness strictness = Strictness::strict) {
    const Part when = condition_part(words);
    auto conditions = read_with_names(when, {}, strictness);
    if (!conditions || conditions->is_guess) return {};
    const bool has_sign = when.data() != words.data() || when.size() != words.size();
    return has_sign || !conditions->needs_sign ? std::optional(reading_of(*std::move(conditions), when)) : std::nullopt;
}

std::optional<Reading> refuse(std::string_view why, Part words) {
    Conditions none;
    none.refusal = why;
    return Reading{std::move(none), said_in(words)};
}

// "Remind me to do dragon in two minutes", but "remind me when dragon spawns in two minutes"
bool counts_from_now(Part words) {
    const auto is_from_now = [](const Word& word, const Word& next) {
        return ascii_equal(word.text, "in") && next.as("time");
    };
    return std::ranges::adjacent_find(words, is_from_now) != words.end() && says_any(words, {"objective"}) &&
           !says_any(words, {"clause", "spawn", "soon", "before"});
}

std::optional<Reading> read_asked(Part before, Part after) {
    before = trimmed(before, {"stop", "please", "polite"}, {"stop", "please", "polite", "joint"});
    after = trimmed(after, {"stop"}, {"stop", "polite"});
    if (before.empty() && counts_from_now(after)) return refuse("from_now", after);
    if (before.empty() || after.empty()) {
        const Part words = before.empty() ? after : before;
        if (words.empty()) return {};
        // "To save up to 3000 gold" is what he wants to hear.
        const bool is_deed = !after.empty() && (after.front().text == "to" || after.front().as("saving"));
        if (auto reading = is_deed ? std::nullopt : read_alone(words)) return reading;
        // Where the request ends the sentence, only what is plainly one can be the reminder.
        auto reading = split_plain(action_part(words), 0);
        if (reading && (before.empty() || reading->is_command || reading->is_set_apart)) return reading;
        return begins_condition(words) ? read_alone(words, Strictness::lenient) : std::nullopt;
    }
    if (auto reading = read_halves({.when = before, .action = after, .is_set_off = true})) return reading;
    if (!begins_condition(after)) return {};
    // "After 20 minutes remind me | every 2 minutes | to ward"
    std::vector<Word> when(before.begin(), before.end());
    for (std::size_t end = 1; end < after.size(); ++end) {
        when.push_back(after[end - 1]);
        if (auto reading = read_halves({when, after.subspan(end)})) return reading;
    }
    return {};
}

std::optional<Reading> read_sentence(Part words) {
    const auto lacks = [](const Word& word, const Word& next) {  // "when I need 300 more gold"
        return word.as("lacking") && means_any(next, {"gold", "number"});
    };
    if (std::ranges::adjacent_find(words, lacks) != words.end()) return {};
    for (std::size_t i = 0, end = 1; i < words.size(); i = end++) {
        if (!words[i].as("ask")) continue;
        while (end < words.size() && means_any(words[end], {"ask", "told"})) ++end;
        if (auto reading = read_asked(words.first(i), words.subspan(end))) return reading;
    }
    const auto asks = [](const Word& word) { return word.as("ask") && word.text != "让我"; };  // "别让我打架"
    if (std::ranges::any_of(words, asks)) return {};
    auto reading = split_plain(words, 1);
    // Nobody repeats something every so often for others.
    const auto repeats = [&] { return text_of(reading->conditions.phrases[0]).starts_with("每隔"); };
    return reading && (reading->is_command || repeats()) && reading->conditions.refusal.empty() ? std::move(reading)
                                                                                                : std::nullopt;
}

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

// "我方拿下大龙" is of the form "{side}拿下{objective}".
bool has_form(std::string_view phrase, std::string_view form) {
    while (!form.empty()) {
        const std::size_t place = form.find('{');
        const std::string_view fixed = form.substr(0, place);
        const std::size_t found = phrase.find(fixed);
        if (found == phrase.npos) return false;
        phrase.remove_prefix(found + fixed.size());
        if (place == form.npos) break;
        form.remove_prefix(form.find('}') + 1);
    }
    return true;
}

bool is_of_kind(const Conditions& conditions, std::string_view kind) {
    return std::ranges::any_of(reminder_table()["kinds"][kind]["phrases"].items(), [&](const Json& form) {
        return !form.contains("refuse") &&
               has_form(text_of(conditions.phrases[0]), text_of(form.is_text() ? form : form["phrase"]));
    });
}

constexpr double surely_differs = 0.8;

bool agree(const Conditions& conditions, const LearnedReminder& learned) {
    const std::string_view kind = learned.kind;
    if (!conditions.refusal.empty()) return one_of(kind, {"cant", "no_reminder"});
    // The tables know some moments for which there are no examples.
    const auto is_known = [&](const Json::Member& other) { return is_of_kind(conditions, other.key); };
    // "I have 1300 gold and low health, stay or recall"
    if (conditions.phrases.size() > 1) return kind != "no_reminder" || learned.sureness < surely_differs;
    return is_of_kind(conditions, kind) || std::ranges::none_of(reminder_table()["kinds"].members(), is_known);
}

// Two readers that know different things: the one what its tables say of each word, the other how many other sentences
// were meant. Where they differ, the second one decides if it is sure, and else the player.
std::optional<Reading> settle(std::optional<Reading> read, LearnedReminder learned, const std::vector<Word>& words) {
    constexpr double worth_asking = 0.25, differs = 0.5;
    if (!read || (!agree(read->conditions, learned) && learned.sureness >= differs)) {
        const bool is_sure = learned.sureness >= (read ? surely_differs : worth_asking);
        if (learned.kind == "no_reminder") return {};
        if (learned.kind == "cant") {
            const bool asks = says_any(words, {"ask"});
            if (is_sure) return asks && learned.sureness >= surely_differs ? refuse("unseen", words) : std::nullopt;
        } else if (is_sure || read) {
            if (!is_sure) learned.sureness = 0;
            if (auto conditions = conditions_of(learned, words)) read = Reading{*std::move(conditions), {}};
        }
    }
    if (!read) return {};
    if (!learned.text.empty() || read->text.empty()) read->text = learned.text;
    // "My health is low and I have 1000 gold": one of two moments alone isn't what he means.
    Conditions& conditions = read->conditions;
    const bool is_settled = conditions.missing.empty() && conditions.refusal.empty();
    const auto joins = [](const Word& word) {
        return means_any(word, {"and", "or"}) && !ascii_equal(word.text, "while");
    };
    if (conditions.phrases.size() == 1 && is_settled && std::ranges::any_of(without_text(learned, words), joins))
        conditions.phrases = ask_about(conditions.phrases);
    return read;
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
    const std::vector<Word> all = words;
    compare_from_player(words);
    read_in_context(words);
    // "两分钟提醒我一次" is "两分钟一次提醒我", and in "到六级提醒我一次" it says nothing.
    for (std::size_t i = 1; i < words.size(); ++i) {
        if (!words[i].as("once") || !words[i - 1].as("ask")) continue;
        std::swap(words[i - 1], words[i]);
        if (i < 2 || !words[i - 2].as("time")) words.erase(words.begin() + static_cast<std::ptrdiff_t>(i) - 1);
    }
    LearnedReminder learned = recognize_reminder(all, place);
    auto reading = settle(read_sentence(words), learned, all);
    if (!reading && all.size() < whole.size()) {  // "这局一完" isn't "only this match"
        settings = {};
        learned = recognize_reminder(whole, place);
        reading = settle({}, learned, whole);
    }
    if (!reading) return {};
    settings.is_for_once |= reading->conditions.refusal.empty() && is_about_first(words, reading->conditions);
    std::string text = with_its_no(whole, reading->text);
    const bool has_own_text = !text.empty();
    if (!has_own_text) text = usual_text(learned.kind, all, language_of(said));
    return Wish{std::move(reading->conditions), std::move(text), settings, has_own_text};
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
    return wish && (wish->has_own_text || asks_for_reminder(text)) &&
           !text_of(wish->conditions.phrases[0]).starts_with(perhaps);
}

bool asks_for_reminder(std::string_view text) {
    const std::vector<Word> words = words_of_reminder(text);
    return may_be_reminder(text, words) && recognize_reminder(words, WrittenIn::talk).kind != "no_reminder";
}

}
