#pragma once
#include <cmath>
#include <cstdint>
#include <limits>

namespace tarnivel {

// To the nearest whole number, halves away from zero. What is too large gives the limit, what is no number gives 0.
inline std::int64_t rounded_i64(double value) {
    using Limits = std::numeric_limits<std::int64_t>;
    constexpr double beyond = 9223372036854775808.0;  // the first value that doesn't fit
    const double rounded = std::round(value);
    if (std::isnan(rounded)) return 0;
    if (rounded >= beyond) return Limits::max();
    return rounded < -beyond ? Limits::min() : static_cast<std::int64_t>(rounded);
}

// The same, and the lower limit is 0.
inline std::uint64_t rounded_u64(double value) {
    constexpr double beyond = 18446744073709551616.0;
    const double rounded = std::round(value);
    if (!(rounded > 0)) return 0;
    return rounded >= beyond ? std::numeric_limits<std::uint64_t>::max() : static_cast<std::uint64_t>(rounded);
}

// For documents: halves away from zero, and 0 for what isn't finite.
inline double rounded_by(double unit, double value) {
    return std::isfinite(value) ? std::round(value * unit) / unit : 0;
}
inline double to_tenths(double value) { return rounded_by(10, value); }
inline double to_hundredths(double value) { return rounded_by(100, value); }
inline double to_thousandths(double value) { return rounded_by(1000, value); }

// Stays at the limit instead of overflowing.
inline std::int64_t saturating_add(std::int64_t a, std::int64_t b) {
    std::int64_t sum = 0;
    if (!__builtin_add_overflow(a, b, &sum)) return sum;
    return b > 0 ? std::numeric_limits<std::int64_t>::max() : std::numeric_limits<std::int64_t>::min();
}

// How much time has passed; 0 when the clock was set back in between.
inline std::uint64_t ms_since(std::uint64_t then_ms, std::uint64_t now_ms) {
    return now_ms > then_ms ? now_ms - then_ms : 0;
}

// The wall clock may be set back, by hours even, and nothing that it decides may wait until it has caught up. Two
// threads may look at it in one order and write down what they saw in another, which is no such step.
inline bool clock_went_back(std::uint64_t then_ms, std::uint64_t now_ms) {
    constexpr std::uint64_t unnoticed_ms = 1000;
    return then_ms > now_ms && then_ms - now_ms > unnoticed_ms;
}
// Whether something is due again so long after the last time
inline bool has_passed(std::uint64_t then_ms, std::uint64_t now_ms, std::uint64_t period_ms) {
    return clock_went_back(then_ms, now_ms) || (now_ms >= then_ms && now_ms - then_ms >= period_ms);
}
// Of a pause that can't be longer than so long
inline bool pause_lasts(std::uint64_t until_ms, std::uint64_t now_ms, std::uint64_t longest_ms) {
    return now_ms < until_ms && until_ms - now_ms <= longest_ms;
}

inline std::uint64_t ms_apart(std::uint64_t a, std::uint64_t b) { return a > b ? a - b : b - a; }

// Of seconds; what is beyond the range gives its limit, and what is no number 0.
inline std::uint64_t whole_ms(double seconds) { return rounded_u64(std::floor(seconds * 1000)); }

}
