/*
 * Decides whether what a service understood of a reminder text may be used. parse_rule_reading
 * turns a reading into a LocalReminderRequest or refuses it as a whole, and request_reading writes
 * a request back in the same form. normalize_provenance and source_sentence_index both go through
 * checked_entry, which holds the claimed words against the real sentence, so a quotation that
 * isn't there gets no further. The last two functions look at raw text: whom it addresses, and
 * whether an understood text has turned a counter-gank into its opposite.
 */
#include "coach/reminders/authoring/parsed_request.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/phrases/phrase_words.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_check.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t most_sentences = 1200;

// A value that isn't text fails even when the least length is 0, so a caller who allows empty text
// still demands that it be given. Lengths are in characters, not bytes.
bool is_text_within(const Json& value, std::size_t least, std::size_t most) {
    const auto text = value.as_text();
    return text && count_characters(*text) >= least && count_characters(*text) <= most;
}

// How a reminder is noticed must be fit for a rule; the text and the condition are there for the check alone.
bool are_fit_for_rule(const Json& reading) {
    // A small rule that borrows only the looks, the sound and the limit of the reading, so that
    // validate_reminder_rules decides about them and their ranges needn't be repeated here.
    Json rule = Json::object({{"id", "probe"},
                              {"text", "probe"},
                              {"enabled", true},
                              {"op", "and"},
                              {"cooldownSec", 0},
                              {"conditions", Json::array({own_condition("opening_once")})}});
    for (const char* key : {"light", "capsule", "sound", "showText", "maxPerGame"})
        if (!reading[key].is_null()) rule.set(key, reading[key]);
    return validate_reminder_rules(Json::array({rule})).has_value();
}

std::size_t count_occurrences(std::string_view text, std::string_view part) {
    std::size_t count = 0;
    // The search goes on one byte after each hit, so overlapping places count too: "ana" is found
    // twice in "anana". Callers must not pass an empty part; checked_entry refuses empty spans
    // before it counts.
    for (std::size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++count;
    return count;
}

// The entry with its place told; nothing when the words aren't there
std::optional<Json> checked_entry(const Json& entry, std::string_view sentence, std::size_t conditions) {
    const std::string_view target = text_of(entry["target"]), span = text_of(entry["span"]);
    const bool is_condition = target == "condition";
    if (!entry.is_object() || !only_keys(entry, {"target", "index", "span", "occurrence"}) ||
        !(is_condition || one_of(target, {"light", "speech"})) || span.empty())
        return {};
    const auto index = entry["index"].as_u64();
    // A condition's index must be below the number of conditions. Light and speech exist once
    // each, so only 0 will do.
    if (!index || (is_condition ? *index >= conditions : *index != 0)) return {};
    const std::size_t count = count_occurrences(sentence, span);
    const Json& given = entry["occurrence"];
    // Occurrences count from 1. Without one, the words must stand in the sentence exactly once:
    // for a span found twice, a missing occurrence is refused, 2 is accepted and 3 is refused. An
    // occurrence that isn't a whole number becomes 0 and fails as well.
    const std::uint64_t occurrence = given.is_null() ? 1 : given.as_u64().value_or(0);
    if (occurrence < 1 || occurrence > count || (given.is_null() && count > 1)) return {};
    return Json::object({{"target", target}, {"index", *index}, {"span", span}, {"occurrence", occurrence}});
}

}

std::optional<LocalReminderRequest> parse_rule_reading(const Json& reading) {
    const Json &conditions = reading["conditions"], &logic = reading["operator"], &speak = reading["speak"];
    const auto is_phrase = [](const Json& phrase) { return is_text_within(phrase, 0, 240); };
    const auto absent_or_within = [](const Json& value, std::uint64_t most) {
        return value.is_null() || whole_within(value, 0, most);
    };
    // One failed check refuses the whole reading, an unknown member included. "text" and
    // "sessionOnly" must be there, though the text may be empty; operator, name, speak, cooldown
    // and delay may be null. The list of conditions may be empty too.
    if (!reading.is_object() ||
        !only_keys(reading, {"conditions", "operator", "text", "name", "cooldown", "delay", "sessionOnly", "speak",
                             "light", "capsule", "sound", "showText", "maxPerGame"}) ||
        !conditions.is_array() || conditions.size() > most_reminder_conditions ||
        !std::ranges::all_of(conditions.items(), is_phrase) || !(logic.is_null() || one_of(logic, {"and", "or"})) ||
        !is_text_within(reading["text"], 0, longest_reminder_text) ||
        !(reading["name"].is_null() || is_text_within(reading["name"], 1, longest_reminder_name)) ||
        !(speak.is_null() || speak.as_bool()) || !absent_or_within(reading["cooldown"], 3600) ||
        !absent_or_within(reading["delay"], 600) || !reading["sessionOnly"].as_bool() || !are_fit_for_rule(reading))
        return {};

    LocalReminderRequest request;
    request.conditions = texts_of(conditions);
    // A new request starts with "and". Clearing it keeps a reading without an operator open, so
    // that it can still be asked for.
    request.logic.reset();
    // The request holds only a view, so it is given a literal rather than a piece of the reading,
    // which may be gone sooner.
    if (!logic.is_null()) request.logic = text_of(logic) == "and" ? "and" : "or";
    request.text = text_of(reading["text"]);
    if (const auto name = reading["name"].as_text()) request.name = *name;
    request.cooldown = reading["cooldown"].as_u64();
    request.delay = reading["delay"].as_u64();
    request.speak = speak.as_bool();
    request.session_only = *reading["sessionOnly"].as_bool();
    request.light = reading["light"];
    request.capsule = reading["capsule"];
    for (const char* key : {"sound", "showText", "maxPerGame"})
        if (!reading[key].is_null()) request.more.set(key, reading[key]);
    return request;
}

// Action, target and issues aren't written either; parse_rule_reading would refuse them as unknown
// members.
Json request_reading(const LocalReminderRequest& request) {
    return Json::object({{"conditions", request.conditions},
                         {"operator", request.logic},
                         {"text", request.text},
                         {"name", request.name},
                         {"cooldown", request.cooldown},
                         {"delay", request.delay},
                         {"sessionOnly", request.session_only}});
}

Json normalize_provenance(const Json& provenance, std::string_view sentence, std::size_t conditions) {
    constexpr std::size_t most_entries = 8;
    Json entries = Json::array();
    std::set<std::pair<std::string_view, std::uint64_t>> seen;
    // Too many entries discard the whole list, while a single bad entry further down costs only
    // itself.
    if (provenance.size() > most_entries) return entries;
    for (const Json& given : provenance.items())
        if (auto entry = checked_entry(given, sentence, conditions))
            if (seen.emplace(text_of(given["target"]), *given["index"].as_u64()).second)
                entries.push(*std::move(entry));
    return entries;
}

std::optional<std::uint64_t> source_sentence_index(const Json& branch, std::string_view text) {
    const auto entries = branch["provenance"].items();
    const auto is_source = [](const Json& entry) { return text_of(entry["target"]) == "source"; };
    const auto source = std::ranges::find_if(entries, is_source);
    // Exactly one entry may name the source; with two it would be unclear which sentence is meant.
    if (source == entries.end() || std::ranges::count_if(entries, is_source) != 1) return {};
    const auto index = (*source)["index"].as_u64();
    // A missing index is replaced by the limit itself and so fails the same comparison. The
    // occurrence has to be given here, even where the words are unique.
    if ((*source)["span"] != branch["sourceText"] || !(*source)["occurrence"].as_u64() ||
        index.value_or(most_sentences) >= most_sentences)
        return {};
    // checked_entry knows no "source" and would refuse a sentence number above 0. Posing as speech
    // with index 0, the entry gets the same check of span and occurrence, and the real index is
    // returned afterwards.
    Json speech = *source;
    speech.set("target", "speech");
    speech.set("index", 0);
    return checked_entry(speech, text, 0) ? index : std::nullopt;
}

std::optional<std::string_view> addressed_role_from_prefix(std::string_view text) {
    constexpr std::size_t longest = 24;
    constexpr std::string_view labels[] = {"上单", "上路", "打野", "中单", "中路",   "下路", "射手",
                                           "辅助", "ADC",  "AD",   "TOP",  "JUNGLE", "MID",  "SUPPORT"};
    // Finds the earlier of the two kinds of colon. `npos` is the greatest value, so a colon that
    // is missing never wins over one that is there.
    const std::size_t colon = std::min(text.find("："), text.find(':'));
    if (colon == text.npos) return {};
    const std::string_view prefix = trim(text.substr(0, colon));
    const auto is_in_prefix = [&](std::string_view mark) { return prefix.contains(mark); };
    // A long prefix or one with a sentence mark is ordinary text that happens to have a colon
    // later on.
    if (prefix.empty() || count_characters(prefix) > longest ||
        std::ranges::any_of(Words{"。", "！", "？", ".", "!", "?", "\n"}, is_in_prefix))
        return {};
    if (const auto role = normalize_role(prefix)) return role;
    // For "上单阿狸：" the label "上单" is taken off and "阿狸" is looked up; only when that names a
    // champion does the label's role count. What follows "对" or a bar is cut off first, so an
    // opponent doesn't spoil the lookup.
    for (std::string_view label : labels) {
        std::string_view champion = prefix;
        if (!take_start(champion, label)) continue;
        for (std::string_view end : {"对", "｜", "|"}) champion = champion.substr(0, champion.find(end));
        if (!champion_key_from_alias(trim(champion)).empty()) return normalize_role(label);
    }
    // Last, a role in parentheses anywhere in the prefix, as in "阿狸(中单)", with either kind of
    // parentheses.
    for (std::string_view label : {"上单", "打野", "中单", "下路", "射手", "AD", "ADC", "辅助"})
        if (is_in_prefix(fmt::format("({})", label)) || is_in_prefix(fmt::format("（{}）", label)))
            return normalize_role(label);
    return {};
}

bool counter_gank_polarity_differs(std::string_view source, std::string_view understood) {
    const auto guards = [](std::string_view text) {
        return std::ranges::any_of(
            Words{"防反蹲", "防被反蹲", "小心反蹲", "当心反蹲", "防对面反蹲", "防对方反蹲", "防止被反蹲"},
            [&](std::string_view phrase) { return text.contains(phrase); });
    };
    // Only an understood text that speaks of a counter-gank can differ, and one that stands word
    // for word in the source is accepted at once.
    if (!understood.contains("反蹲") || source.contains(understood)) return false;
    // "当心反蹲" understood as "去反蹲" differs: the first guards, the second doesn't.
    if (guards(source) != guards(understood)) return true;
    // Here the source may lack the word altogether: "防止被抓" understood as "去反蹲" turns defence into
    // a counter-gank.
    return !source.contains("反蹲") && source.contains("抓") && source.contains("防");
}

}
