#pragma once
#include <array>
#include <atomic>
#include <cstdint>
#include "base/core/clock.hpp"
#include "base/core/json.hpp"

// How long keys and mouse had to wait for the program. Written by the hook's thread alone, read by anybody, without
// locks.
namespace tarnivel::diagnostics {

class LatencyCounter {
public:
    void record_hook_latency(Duration duration, const Clock& clock);
    Json to_json() const;

private:
    using Count = std::atomic<std::uint64_t>;
    Count calls_{0}, max_us_{0}, at_least_8_ms_{0}, at_least_16_ms_{0}, at_least_50_ms_{0}, last_slow_us_{0};
    std::atomic<std::int64_t> last_slow_unix_ms_{0};
};

// Each of the last five minutes by itself: how many times it was called, and how long the slowest hundredth took.
class CallbackMinutes {
public:
    explicit CallbackMinutes(const Clock& clock)
        : clock_(clock), origin_(clock.now()), origin_unix_ms_(clock.unix_ms()) {}

    void record_hook_callback_minute(Duration duration);
    Json to_json() const;  // oldest first

    static constexpr std::size_t fine_buckets = 1024, coarse_buckets = 1024;
    static std::size_t bucket_of(std::uint64_t us);
    static std::uint64_t upper_bound_of(std::size_t bucket);

private:
    struct Slot {
        std::atomic<std::uint64_t> writes{0};  // odd while one is under way
        std::atomic<std::uint64_t> minute{0}, calls{0}, over_1_ms{0}, max_us{0};
        std::array<std::atomic<std::uint32_t>, fine_buckets + coarse_buckets> buckets{};
    };
    struct Reading {
        std::uint64_t calls = 0, over_1_ms = 0, p99_us = 0;
    };

    std::uint64_t minute_now() const;
    std::optional<Reading> read(const Slot& slot, std::uint64_t minute) const;
    Json hook_minute_entry(std::uint64_t minute) const;

    const Clock& clock_;
    const TimePoint origin_;
    const std::int64_t origin_unix_ms_;
    std::array<Slot, 5> slots_;
};

}
