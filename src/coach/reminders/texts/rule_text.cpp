/*
 * Turns a rule's written text into what is spoken. Two replacements for whole lines are tried
 * first; otherwise the text runs through a fixed chain of filling steps, each working on the
 * result of the one before. A step that returns nothing ends the chain, and a text that still
 * holds a named placeholder at the end is dropped. The small fillers share one signature so that
 * tables can pair them with their names.
 */
#include "coach/reminders/texts/rule_text.hpp"
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/conditions/rule_players.hpp"
#include "coach/reminders/rules/placeholder_names.hpp"
#include "coach/reminders/texts/placeholders.hpp"
#include "coach/reminders/texts/roam_lines.hpp"

namespace tarnivel::coach {
namespace {

// Tries the display name for the champion key, then the name the live data carries, then a general
// word. There is a result on each path, so this placeholder doesn't silence a rule.
Filling champion(const TextFacts& facts, std::string_view) {
    const std::string fallback = facts.say("some_champion");
    if (!facts.details.matched_player) return fallback;
    const LivePlayer& player = *facts.details.matched_player;
    if (auto name = champion_display_name(player.champion, facts.is_english)) return name;
    return player.champion_name.empty() ? fallback : std::string(player.champion_name);
}

Filling item(const TextFacts& facts, std::string_view) {
    const std::string fallback = facts.say("some_item");
    if (const LiveItem* matched = facts.details.matched_item)
        return matched->name.empty() ? fallback : std::string(matched->name);
    // Without a matched item the conditions' params decide: an itemName or itemId first, then the
    // flag for new items, then the general word.
    const std::string_view name = text_of(facts.param("itemName"));
    if (facts.param("itemId").as_u64() || !name.empty()) return std::string(name);
    const bool has_new_items = facts.param("oppNewItems").as_bool() == true;
    return has_new_items ? facts.say("new_items") : fallback;
}

Filling objective(const TextFacts& facts, std::string_view) {
    const auto named = facts.details.objective ? std::optional<std::string_view>(*facts.details.objective)
                                               : facts.captured("objective");
    // When the params are an object, a missing name silences the rule. Without them the general
    // word is used, as it is for a name that has no word of its own.
    if (!named && facts.details.params.is_object()) return {};
    const auto known = word("objective", named.value_or(""), facts.is_english);
    return known ? std::string(*known) : facts.say("objective.any");
}

// An unknown time is written as 0 instead of silencing the rule.
Filling return_seconds(const TextFacts& facts, std::string_view) {
    return whole_number(facts.details.return_seconds.value_or(0));
}

Filling lane(const TextFacts& facts, std::string_view) {
    const auto known = word("lane", facts.captured("lane").value_or(""), facts.is_english);
    // An unknown lane silences the rule only when there is a jungle call; other rules get the
    // general word.
    if (!known && facts.details.jungle_call) return {};
    return known ? std::string(*known) : facts.say("lane.any");
}

Filling pit(const TextFacts& facts, std::string_view) {
    return written(facts.param(facts.is_english ? "pit_en" : "pit_zh").as_text());
}

// A position named in the params wins, and one without a word silences the rule. Next comes the
// lane of the matched player; if that has no word, the placeholder turns into empty text. With no
// player either, the rule is silent if the params are an object, else the placeholder is emptied.
Filling position(const TextFacts& facts) {
    const RuleMatchDetails& details = facts.details;
    if (const auto named = facts.param("position").as_text())
        return written(word("named_position", *named, facts.is_english));
    if (!details.matched_player) return details.params.is_object() ? std::nullopt : Filling("");
    const std::string_view lane_label = lane_label_of(*details.matched_player).value_or("");
    return std::string(word("position", lane_label, facts.is_english).value_or(""));
}

// Large differences are said in round numbers.
std::string spoken_difference(double difference) {
    // The sign is dropped because the _lead placeholder names the side. 347 has step 10 and
    // becomes 350; 1234 has step 100 and becomes 1200.
    const double size = std::abs(difference);
    const double step = size < 100 ? 1 : size < 1000 ? 10 : 100;
    return whole_number(std::round(size / step) * step);
}

std::string fill_values(std::string text, const Json& sources, const TextFacts& facts) {
    // Stops as soon as no value placeholder is left, and after value99 at the latest.
    for (int number = 1; number <= 99 && text.contains("{value"); ++number) {
        const std::string name = "value" + std::to_string(number);
        const auto difference = sources[name]["diff"].as_f64();
        const bool is_ours = sources[name]["leadSide"].as_text() == "my";
        const std::string side = facts.say(is_ours ? "my_team" : "enemy_team");
        // The closing brace is part of what is searched for, so value1 leaves {value10} alone. A
        // figure without a difference is replaced by empty text, and so is its side.
        text = replace_all(std::move(text), "{" + name + "}", difference ? spoken_difference(*difference) : "");
        text = replace_all(std::move(text), "{" + name + "_lead}", difference ? side : "");
    }
    return text;
}

// The call's own line sounds wrong when there is nobody left to gank.
std::optional<std::string> dead_gank_line(std::string_view written, const TextFacts& facts) {
    // Compares the text with its placeholders still unfilled, so it has to run before the filling
    // steps.
    const Json* call = facts.details.jungle_call;
    const bool is_skip_line =
        written == "{lane} isn't on. {reason}. Keep farming." || written == "{lane}这波抓不了，{reason}，继续刷野。";
    if (!is_skip_line || !call || (*call)["call"].as_text() != "gank_skip" ||
        (*call)["reason"].as_text() != "enemy_dead")
        return {};
    const auto where = word("lane", facts.captured("lane").value_or(""), facts.is_english);
    // Without a known lane the written line goes on through the usual steps.
    if (!where) return {};
    return facts.say("gank_too_late", fmt::arg("lane", *where));
}

// Only names made of ASCII letters, digits and underscores count. Empty braces, or braces around
// Chinese words, don't make the text fail.
bool has_unresolved_placeholder(std::string_view text) {
    const auto is_of_name = [](char c) { return is_ascii_letter(c) || is_ascii_digit(c) || c == '_'; };
    return std::ranges::any_of(placeholders_in(text), [&](std::string_view name) {
        return !name.empty() && std::ranges::all_of(name, is_of_name);
    });
}

// Two tables, because the numbered values are filled between them.
constexpr Placeholder before_values[] = {
    {"champion", champion}, {"item", item}, {"objective", objective}, {"return", return_seconds}};
constexpr Placeholder after_values[] = {{"lane", lane}, {"pit", pit}};

}

std::optional<std::string> render_custom_rule_text(const Json& rule, const RuleMatchDetails& details,
                                                   const Json& values, bool is_english) {
    const auto written = rule["text"].as_text();
    if (!written) return {};
    const TextFacts facts{details, is_english};
    // Both replacements compare with the rule's text as written, so they come before anything is
    // filled in.
    if (const auto line = roam_line(*written, details.params, is_english)) return std::string(*line);
    if (auto line = dead_gank_line(*written, facts)) return line;

    Filling text(trim(*written));
    // Handled apart from the tables, since its filler takes no name.
    if (text->contains("{position}")) {
        const Filling found = position(facts);
        if (!found) return {};
        text = replace_all(std::move(*text), "{position}", *found);
    }
    text = fill_placeholders(std::move(*text), before_values, facts);
    // Each step moves the string out of the optional, so the test before it keeps an empty one
    // from being read.
    if (text) text = fill_values(std::move(*text), values, facts);
    if (text) text = fill_placeholders(std::move(*text), after_values, facts);
    if (text) text = fill_jungle_call(std::move(*text), facts);
    if (text) text = fill_numbers(std::move(*text), facts);
    if (text) text = fill_champions(std::move(*text), facts);
    if (text) text = fill_comparisons(std::move(*text), facts);
    if (text) text = fill_events(std::move(*text), facts);
    return text && !has_unresolved_placeholder(*text) ? text : std::nullopt;
}

}
