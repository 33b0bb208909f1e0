/*
 * Turns facts of the match into short localized phrases that answers are put together from. Names
 * of monsters, lanes and roles go through one lookup that falls back to a general text, and times
 * go through one rounding, which the phrases about the jungler use too. The last two functions fit
 * a piece of text for the start of a sentence. Nothing here keeps state, so the functions can be
 * called in any order.
 */
#include "coach/questions/answer_phrases.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"

namespace tarnivel::coach {

namespace {

// The text of one of these names, else of "other"
std::string_view named(std::string_view group, std::string_view name, Words names, std::string_view locale) {
    // A name outside the list never becomes part of a key: lane "river" looks up "lane.other".
    return native_text(locale, fmt::format("{}.{}", group, one_of(name, names) ? name : "other"));
}

}

std::string_view monster_phrase(std::string_view objective, std::string_view locale) {
    return named("monster", objective, {"dragon", "elder", "grubs", "herald", "baron"}, locale);
}
std::string allies_in_english(std::size_t count) { return fmt::format("{} {}", count, count == 1 ? "ally" : "allies"); }
std::string enemies_in_english(std::size_t count) {
    return fmt::format("{} {}", count, count == 1 ? "enemy" : "enemies");
}

std::string_view lane_phrase(std::string_view lane, std::string_view locale) {
    return named("lane", lane, {"top", "mid", "bot"}, locale);
}
std::string_view role_words(std::string_view role, std::string_view locale) {
    return named("role", role, {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"}, locale);
}

std::optional<std::string> champion_in(const Json& player, std::string_view locale) {
    const std::string_view champion = text_of(player["champion"]);
    const bool is_chinese = std::ranges::any_of(
        characters(champion), [](char32_t letter) { return letter >= U'\u4E00' && letter <= U'\u9FFF'; });
    // One Chinese character is enough to take the game's own name as it stands, except for an
    // English answer. That one, and names in other scripts, are looked up by the player's token,
    // and there is no result where the token leads to no champion or the champion has no name in
    // this locale.
    if (is_chinese && locale != "en-US") return std::string(champion);
    const auto id = champion_id_by_name(text_of(player["token"]));
    const auto name = id ? champion_localized_name(*id, locale) : std::nullopt;
    return name ? std::optional(std::string(*name)) : std::nullopt;
}

// The test for finite numbers has to come first, as std::max would hand a NaN on to the rounding.
std::int64_t whole_seconds(double seconds) { return std::isfinite(seconds) ? rounded_i64(std::max(seconds, 0.0)) : 0; }

std::string timing_phrase(double seconds, std::string_view locale) {
    constexpr std::int64_t minute = 60, still_seconds = 90;
    const std::int64_t whole = whole_seconds(seconds);
    // Compared after rounding, so the phrase fits the number shown: 89 stays in seconds, 90
    // becomes 1 minute and 30 seconds, and 120 just 2 minutes.
    if (whole < still_seconds) return native_text(locale, "answer.seconds", fmt::arg("seconds", whole));
    const std::int64_t minutes = whole / minute, rest = whole % minute;
    return rest == 0 ? native_text(locale, "answer.minutes", fmt::arg("minutes", minutes))
                     : native_text(locale, "answer.minutes_and_seconds", fmt::arg("minutes", minutes),
                                   fmt::arg("seconds", rest));
}

// The order of the cases matters: a known half of the map wins over the relation to the lane. A
// sighting with neither, like an unseen jungler without a time, ends at the plain "unseen" phrase.
std::string jungler_sighting_phrase(const JunglerSighting& sighting, std::string_view locale) {
    using enum JunglerSighting::Kind;
    using Relation = JunglerSighting::Relation;
    const auto phrase = [&](std::string_view key) { return std::string(native_text(locale, key)); };
    // A sighting without a time counts as 0 seconds ago and is told as "just seen" where the half
    // is known. The unseen case tests for the time itself, so it never claims 0 seconds.
    const double seconds = sighting.seconds.value_or(0);
    if (sighting.kind == dead) return phrase("jungler.dead");
    if (sighting.kind == seen && !sighting.half.empty()) {
        const std::string_view half = native_text(locale, fmt::format("map_half.{}", sighting.half));
        return whole_seconds(seconds) == 0 ? native_text(locale, "jungler.just_seen", fmt::arg("half", half))
                                           : native_text(locale, "jungler.seen", fmt::arg("half", half),
                                                         fmt::arg("time", timing_phrase(seconds, locale)));
    }
    if (sighting.kind == seen && sighting.relation == Relation::other_side) return phrase("jungler.seen_elsewhere");
    if (sighting.kind == seen && sighting.relation == Relation::this_side) return phrase("jungler.seen_here");
    if (sighting.kind == unseen && sighting.seconds)
        return native_text(locale, "jungler.unseen_for", fmt::arg("time", timing_phrase(seconds, locale)));
    return phrase("jungler.unseen");
}

std::string begin_sentence(std::string_view text, std::string_view locale) {
    // Takes a whole character, which may be several bytes long, so that the rest is not cut within
    // one.
    const std::string_view first = first_characters(text, 1);
    return (locale == "en-US" ? to_upper(first) : std::string(first)) + std::string(text.substr(first.size()));
}

std::optional<std::string> trim_sentence_piece(std::string_view text, std::string_view locale) {
    // Repeats until a pass changes nothing, since removing a stop can bare white space or another
    // stop: "go . ." becomes "go ." and then "go".
    for (std::string_view before; before != text;) {
        before = text = trim(text);
        for (std::string_view stop : {"。", "."})
            if (text.ends_with(stop)) text.remove_suffix(stop.size());
    }
    return text.empty() ? std::nullopt : std::optional(begin_sentence(text, locale));
}

}
