/*
 * Checks whether a record of measurements is good enough to rest answers on; a field that is
 * missing or of the wrong type fails the check.
 */
#include "coach/questions/validation_records.hpp"
#include <algorithm>
#include <cmath>

namespace tarnivel::coach {

// Capital letters are refused, so a digest has one accepted spelling.
bool is_digest(const Json& value) {
    constexpr std::size_t length = 64;
    const auto text = value.as_text();
    return text && text->size() == length &&
           std::ranges::all_of(*text, [](char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'f'); });
}

bool has_digests(const Json& record, std::initializer_list<std::string_view> keys) {
    return std::ranges::all_of(keys, [&](std::string_view key) { return is_digest(record[key]); });
}

bool was_measured(const Json& record, std::string_view unit) {
    constexpr std::uint64_t fewest = 30;
    const auto count = record["n"].as_u64(), correct = record["correct"].as_u64(),
               games = record["unique_games"].as_u64();
    // A missing harmful_errors fails as well, since an empty optional doesn't equal 0.
    return count && correct && games && *count >= fewest && *correct <= *count &&
           record["harmful_errors"].as_u64() == 0u && record["status"].as_text() == "met" &&
           record["counting_unit"].as_text() == unit && record["selection"].as_text() == "earliest_evaluable" &&
           *games >= 1 && *games <= *count;
}

bool was_right_often_enough(const Json& record, std::string_view unit) {
    constexpr double least_precision = 0.9, rounding = 1e-10;
    const auto precision = record["precision"].as_f64(), count = record["n"].as_f64(),
               correct = record["correct"].as_f64();
    // The order matters: was_measured makes sure of a count of 30 or more before it is divided by.
    // 27 right of 30 gives 0.9, which just passes, and a stated precision that doesn't match its
    // counts is refused.
    return was_measured(record, unit) && precision && *precision >= least_precision && *precision <= 1 &&
           std::abs(*precision - *correct / *count) < rounding;
}

}
