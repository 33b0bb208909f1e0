/*
 * Small tests of single Json fields that the checks and matchers of conditions share. They take
 * missing or wrongly typed values without failing: a test says no, and a reader gives a neutral
 * value. Callers can therefore chain them without looking first whether a field is there.
 */
#pragma once
#include <algorithm>
#include <cmath>
#include <string_view>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/roles.hpp"

// What conditions and their checks ask of single fields.
namespace tarnivel::coach {

// Both ends belong to the range. Negative numbers and fractions such as 1.5 aren't read as
// unsigned and fail.
inline bool whole_within(const Json& value, std::uint64_t least, std::uint64_t most) {
    const auto number = value.as_u64();
    return number && *number >= least && *number <= most;
}
inline bool number_within(const Json& value, double least, double most) {
    const auto number = value.as_f64();
    return number && std::isfinite(*number) && *number >= least && *number <= most;
}
// Says nothing of whether the keys are there, so an empty object passes. Required fields need a
// check of their own.
inline bool only_keys(const Json& object, Words keys) {
    return std::ranges::all_of(object.members(),
                               [&](const auto& member) { return std::ranges::find(keys, member.key) != keys.end(); });
}
inline bool has_none(const Json& object, Words keys) {
    return std::ranges::none_of(keys, [&](std::string_view key) { return object.contains(key); });
}
template <class Test>
bool absent_or(const Json& object, std::string_view key, Test test) {
    // Only a field that is there gets tested; use it for optional ones.
    const Json* value = object.find(key);
    return !value || test(*value);
}

// A missing field and a 0 look the same here. Where that matters, check the field with
// number_within as well.
inline double number_of(const Json& condition, std::string_view key) { return condition[key].as_f64().value_or(0); }

// "gte" for words that it doesn't know
inline bool compare_numbers(double a, double b, std::string_view compare) {
    if (compare == "gt") return a > b;
    if (compare == "lt") return a < b;
    // Equality is exact, so it suits counts and levels better than computed fractions.
    if (compare == "eq") return a == b;
    return compare == "lte" ? a <= b : a >= b;
}

// Whether a rule has a condition of one of these kinds
inline bool has_condition(const Json& rule, std::initializer_list<ConditionKind> kinds) {
    return std::ranges::any_of(rule["conditions"].items(),
                               [&](const Json& condition) { return one_of(condition_kind(condition), kinds); });
}

inline bool is_lane_position(const Json& value) { return is_match_role_label(text_of(value)); }
inline bool is_laner(std::string_view role) { return is_match_role_label(role) && role != "JUNGLE"; }

// Both fields have to be written out; a condition without team or position isn't taken as the
// player's own.
inline bool is_own_self(const Json& condition) {
    return text_of(condition["team"]) == "my" && text_of(condition["position"]) == "self";
}
inline bool names_champion(const Json& value) { return !champion_key_from_alias(text_of(value)).empty(); }

}
