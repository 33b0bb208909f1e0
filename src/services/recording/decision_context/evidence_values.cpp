/*
 * Brings team names, numbers, texts and player names from differing sources into one form, each
 * function working on its own and keeping nothing.
 */
#include "services/recording/decision_context/evidence_values.hpp"
#include <cmath>
#include "base/core/json_bounds.hpp"
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/participant_match.hpp"
#include "services/recording/research/record_projection.hpp"

namespace tarnivel::recording {

// Case and outer spaces don't matter, so " blue " gives "ORDER" just as "100" does.
std::string_view team_label(std::string_view text) {
    const std::string team = ascii_upper(trim(text));
    if (one_of(team, {"100", "BLUE", "ORDER"})) return "ORDER";
    if (one_of(team, {"200", "RED", "CHAOS"})) return "CHAOS";
    if (one_of(team, {"ALLY", "TEAM", "ALLIED"})) return "ALLY";
    return one_of(team, {"ENEMY", "OPPONENT"}) ? "ENEMY" : "UNKNOWN";
}

// Other characters are dropped, not replaced: "Kai'Sa" becomes "kaisa".
std::string semantic_token(std::string_view text) {
    std::string token;
    for (const char32_t character : characters(text))
        if (character == '_' || is_letter_or_digit(character)) append_character(token, character);
    return token.empty() ? "unknown" : to_lower(token);
}

std::optional<std::int64_t> rounded_integer(const Json& value) {
    const auto number = json_f64_or_text(value);
    return number ? std::optional(rounded_i64(*number)) : std::nullopt;
}

// Infinite and not-a-number values are turned away before rounding and count as 0.
std::uint64_t rounded_count(const Json& value) {
    const auto number = json_f64_or_text(value);
    return number && std::isfinite(*number) ? rounded_u64(*number) : 0;
}

// Members whose key ends in "path", in any case, count as private, such as "videoPath".
Json sanitize_evidence_json(const Json& value, int depth, std::size_t most_items) {
    return bounded_copy(
        value, depth,
        {.most_items = most_items,
         .text = [](std::string_view text) { return shortened_text(trim(text), 240); },
         .is_private =
             [](std::string_view key) { return is_private_member(key) || ascii_lower(key).ends_with("path"); }});
}

// A name that isn't in the map gives null, so a shared or unknown name points at nobody.
Json actor_ref(const ActorRefs& actors, const Json& name) {
    const auto found = actors.find(identity_text(name));
    return found == actors.end() ? Json() : Json(found->second);
}

}
