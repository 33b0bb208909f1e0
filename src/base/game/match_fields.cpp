/*
 * Turns loosely typed JSON fields of match documents into integers, numbers, flags and ids, and
 * finds fields that may sit in more than one place. Readers that return an optional keep a bad
 * value apart from a real 0, while the plain integer readers fold both into 0. The functions share
 * no state and can be called in any order.
 */
#include "base/game/match_fields.hpp"
#include <cmath>
#include "base/core/numbers.hpp"

namespace tarnivel {

namespace {

std::optional<double> finite(std::optional<double> number) {
    return number && std::isfinite(*number) ? number : std::nullopt;
}

// The type decides how the value is read: the text "2" is false since it isn't among the words,
// while the integer 2 is true.
bool is_true(const Json& value, Words words) {
    if (auto flag = value.as_bool()) return *flag;
    if (auto text = value.as_text()) return one_of(ascii_lower(trim(*text)), words);
    return value.as_i64().value_or(0) != 0;
}

}

std::int64_t json_i64_or_zero(const Json& value) {
    if (auto text = value.as_text()) return parse_i64(*text).value_or(0);
    return value.as_i64().value_or(0);
}

std::optional<std::int64_t> json_i64_untrimmed(const Json& value) {
    const auto text = value.as_text();
    return text ? parse_i64(*text) : json_integer(value);
}

std::optional<std::int64_t> json_integer(const Json& value) {
    constexpr double limit = 9223372036854775808.0;
    if (value.is_integer()) return value.as_i64();
    const auto number = value.as_f64();
    // The range is half open because 2^63 itself doesn't fit and casting it would be undefined,
    // while -2^63 fits. NaN fails the comparison with its own truncation.
    const bool is_whole = number && std::trunc(*number) == *number && *number >= -limit && *number < limit;
    return is_whole ? std::optional(static_cast<std::int64_t>(*number)) : std::nullopt;
}

std::optional<std::int64_t> json_i64_rounded(const Json& value) {
    constexpr double tolerance = 1e-6;
    constexpr double limit = 9223372036854775808.0;  // what lies just on it gives the largest integer
    if (auto integer = json_i64_or_text(value)) return integer;
    const auto number = json_finite_f64(value);
    if (!number) return {};
    const double nearest = std::round(*number);
    // 7.0000004 is 4e-7 away from 7 and passes; 7.00001 is 1e-5 away and gives nothing.
    if (std::abs(nearest) > limit || std::abs(*number - nearest) > tolerance) return {};
    return rounded_i64(nearest);
}

std::int64_t json_i64_coerced(const Json& value) {
    if (auto flag = value.as_bool()) return *flag ? 1 : 0;
    if (auto integer = json_i64_or_text(value)) return *integer;
    // Cuts toward zero, so 7.9 gives 7 and -7.9 gives -7, where lenient_integer rounds 7.9 to 8.
    return rounded_i64(std::trunc(value.as_f64().value_or(0)));
}

std::int64_t lenient_integer(const Json& value) { return rounded_i64(lenient_number(value).value_or(0)); }

std::optional<double> json_finite_f64(const Json& value) {
    if (auto text = value.as_text()) return finite(parse_f64(trim(*text)));
    return finite(value.as_f64());
}

std::optional<double> lenient_number(const Json& value) {
    if (auto flag = value.as_bool()) return *flag ? 1 : 0;
    return json_finite_f64(value);
}

bool json_bool_lenient(const Json& value) { return is_true(value, {"1", "win", "true"}); }
bool json_flag_coerced(const Json& value) { return is_true(value, {"1", "yes", "win", "true"}); }
bool json_truthy(const Json& value) { return is_true(value, {"1", "true", "win", "victory"}); }

std::string json_id_text(const Json& value) {
    return value.is_text() || value.is_integer() ? lenient_text(value) : std::string();
}

const Json& participant_stat(const Json& participant, std::string_view key) {
    const Json* own = participant.find(key);
    return own ? *own : participant["stats"][key];
}

const Json& stat_or_own(const Json& participant, std::string_view key) {
    const Json* stat = participant["stats"].find(key);
    return stat ? *stat : participant[key];
}

std::optional<std::int64_t> end_of_game_stats_game_id(const Json& stats) {
    for (const char* pointer : {"/gameId", "/gameID", "/gameData/gameId", "/gameData/gameID", "/game/gameId"}) {
        const Json& value = stats.at_pointer(pointer);
        const auto text = value.as_text();
        // An id of 0 ends the search too, since the optional holds a value; a place with an
        // unreadable text is passed over for the next.
        if (const auto id = text ? parse_i64(*text) : value.as_i64()) return id;
    }
    return {};
}

}
