/*
 * Fills in why a call to the jungler is made and where else they could go. The reason arrives as a
 * code such as "numbers_up:2", whose head picks a phrase and whose tail fills the places in it.
 * The captured objective decides which lanes and which alternative are meant. A part that isn't
 * known gives up the whole text.
 */
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/texts/placeholders.hpp"

namespace tarnivel::coach {

namespace {

// Splits the objectives by side of the map. Dragon is checked for separately, so other objectives
// belong to neither side.
bool is_upper_objective(std::string_view objective) {
    return objective == "baron" || objective == "voidgrubs" || objective == "herald";
}

Filling count_word(std::string_view tail, const TextFacts& facts) {
    const auto count = parse_u64(tail);
    // Zero, more than 255 and tails that aren't numbers are refused. From 3 on the same word is
    // used, so 2 reads "count.2" and 5 reads "count.3".
    if (!count || *count == 0 || *count > 255) return {};
    return facts.say(fmt::format("count.{}", std::min<std::uint64_t>(*count, 3)));
}

// A reason such as "numbers_up:2" is a phrase and what it speaks of.
Filling fill_phrase(std::string phrase, std::string_view tail, const TextFacts& facts) {
    const std::string_view objective = facts.captured("objective").value_or("");
    for (const std::string_view part : {"{count}", "{side}", "{position}", "{lanes}"}) {
        if (!phrase.contains(part)) continue;
        // Stays empty when the tail or the objective doesn't suit the part, and then the whole
        // phrase is dropped.
        Filling value;
        if (part == "{count}") value = count_word(tail, facts);
        if (part == "{side}") value = written(word("half", tail, facts.is_english));
        if (part == "{position}") value = written(word("in_lane", tail, facts.is_english));
        if (part == "{lanes}" && is_upper_objective(objective)) value = "上中";
        if (part == "{lanes}" && objective == "dragon") value = "中下";
        if (!value) return {};
        phrase = replace_all(std::move(phrase), part, *value);
    }
    return phrase;
}

Filling reason(const TextFacts& facts, std::string_view) {
    const auto given = facts.details.jungle_call ? (*facts.details.jungle_call)["reason"].as_text() : std::nullopt;
    if (!given) return {};
    const auto colon = given->find(':');
    // Without a colon the whole reason is the head and the tail is empty. That is fine as long as
    // the phrase has no part that needs a tail.
    std::string head(given->substr(0, colon));
    const std::string_view tail = colon == given->npos ? std::string_view() : given->substr(colon + 1);
    if (head == "lane_ally_down") {
        // This head has no phrase to look up by itself; the detail completes it, as in
        // "lane_ally_dead". Details other than the two listed give no reason.
        const Json& detail = (*facts.details.jungle_call)["reasonDetail"];
        if (!one_of(detail, {"dead", "home"})) return {};
        head = "lane_ally_" + std::string(text_of(detail));
    }
    const auto phrase = jungle_locale_texts(head, facts.is_english);
    return phrase ? fill_phrase(std::string(*phrase), tail, facts) : std::nullopt;
}

// Where else the jungler can go
Filling alternative(const TextFacts& facts, std::string_view) {
    const std::string_view objective = facts.captured("objective").value_or("");
    if (!is_upper_objective(objective) && objective != "dragon") return {};
    // The alternative lies on the other side of the map: for dragon the upper one, for the upper
    // objectives the lower one.
    return written(jungle_locale_texts(objective == "dragon" ? "alt_upper" : "alt_lower", facts.is_english));
}

constexpr Placeholder jungle_call[] = {{"reason", reason}, {"alt", alternative}};

}

Filling fill_jungle_call(std::string text, const TextFacts& facts) {
    return fill_placeholders(std::move(text), jungle_call, facts);
}

}
