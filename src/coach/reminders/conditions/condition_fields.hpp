/*
 * Predicates over JSON values and objects that hold no state of their own. The value tests go
 * through an optional conversion, so a value of the wrong type gives false, not an error. Both the
 * checks of rules and their evaluation can lean on the same ranges and words this way.
 */
#pragma once
#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <string_view>
#include "base/core/json.hpp"

// What conditions and their checks ask of single fields.
namespace tarnivel::coach {

using Words = std::initializer_list<std::string_view>;

// The match is exact, so letter case counts.
inline bool one_of(const Json& value, Words words) {
    const auto text = value.as_text();
    return text && std::ranges::find(words, *text) != words.end();
}
inline bool whole_within(const Json& value, std::uint64_t least, std::uint64_t most) {
    const auto number = value.as_u64();
    return number && *number >= least && *number <= most;
}
// Both bounds are included; NaN and the infinities fail whatever the bounds are.
inline bool number_within(const Json& value, double least, double most) {
    const auto number = value.as_f64();
    return number && std::isfinite(*number) && *number >= least && *number <= most;
}
// Says nothing of keys that are absent: an object without members passes.
inline bool only_keys(const Json& object, Words keys) {
    return std::ranges::all_of(object.members(),
                               [&](const auto& member) { return std::ranges::find(keys, member.key) != keys.end(); });
}
inline bool has_none(const Json& object, Words keys) {
    return std::ranges::none_of(keys, [&](std::string_view key) { return object.contains(key); });
}

// "gte" for words that it doesn't know
inline bool compare_numbers(double a, double b, std::string_view compare) {
    // "eq" has no tolerance, so fractions that were computed may miss each other.
    if (compare == "gt") return a > b;
    if (compare == "lt") return a < b;
    if (compare == "eq") return a == b;
    return compare == "lte" ? a <= b : a >= b;
}

// Whether a rule has a condition of one of these kinds
inline bool has_condition(const Json& rule, Words kinds) {
    return std::ranges::any_of(rule["conditions"].items(),
                               [&](const Json& condition) { return one_of(condition["kind"], kinds); });
}

inline bool is_lane_position(const Json& value) { return one_of(value, {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"}); }

}
