#include "services/diagnostics/hook_latency.hpp"
#include <algorithm>
#include <bit>

namespace tarnivel::diagnostics {

namespace {

constexpr std::uint64_t fine_width_us = 10, fine_end_us = 10'240, parts_of_a_doubling = 16;

std::uint64_t microseconds(Duration duration) {
    return static_cast<std::uint64_t>(
        std::max<std::int64_t>(std::chrono::floor<std::chrono::microseconds>(duration).count(), 0));
}

// There is one writer.
void add(auto& counter, std::uint64_t count = 1) {
    counter.store(
        static_cast<std::remove_cvref_t<decltype(counter.load())>>(counter.load(std::memory_order_relaxed) + count),
        std::memory_order_relaxed);
}
void raise(std::atomic<std::uint64_t>& largest, std::uint64_t value) {
    if (value > largest.load(std::memory_order_relaxed)) largest.store(value, std::memory_order_relaxed);
}

double milliseconds(std::uint64_t us) { return static_cast<double>(us) / 1000; }

}

void LatencyCounter::record_hook_latency(Duration duration, const Clock& clock) {
    const std::uint64_t us = microseconds(duration);
    add(calls_);
    raise(max_us_, us);
    if (us >= 8'000) add(at_least_8_ms_);
    if (us < 16'000) return;
    add(at_least_16_ms_);
    if (us >= 50'000) add(at_least_50_ms_);
    last_slow_us_ = us;
    last_slow_unix_ms_ = clock.unix_ms();
}

Json LatencyCounter::to_json() const {
    const std::int64_t slow_at = last_slow_unix_ms_;
    return Json::object({{"sampleCount", calls_.load()},
                         {"maxMs", milliseconds(max_us_)},
                         {"atLeast8Ms", at_least_8_ms_.load()},
                         {"atLeast16Ms", at_least_16_ms_.load()},
                         {"atLeast50Ms", at_least_50_ms_.load()},
                         {"lastSlowAtUnixMs", slow_at ? Json(slow_at) : Json()},
                         {"lastSlowMs", slow_at ? Json(milliseconds(last_slow_us_)) : Json()}});
}

// Ten microseconds wide at first; then sixteen to each doubling, so that a bound is never far above what it stands for.
std::size_t CallbackMinutes::bucket_of(std::uint64_t us) {
    if (us < fine_end_us) return us / fine_width_us;
    const auto doublings = static_cast<std::uint64_t>(std::bit_width(us / fine_end_us) - 1);
    const std::uint64_t start = fine_end_us << doublings;
    const std::uint64_t part = std::min((us - start) / (start / parts_of_a_doubling), parts_of_a_doubling - 1);
    return std::min(fine_buckets + parts_of_a_doubling * doublings + part, fine_buckets + coarse_buckets - 1);
}

std::uint64_t CallbackMinutes::upper_bound_of(std::size_t bucket) {
    if (bucket < fine_buckets) return (bucket + 1) * fine_width_us;
    const std::size_t coarse = bucket - fine_buckets;
    const std::uint64_t start = fine_end_us << coarse / parts_of_a_doubling;
    return start + start / parts_of_a_doubling * (coarse % parts_of_a_doubling + 1);
}

std::uint64_t CallbackMinutes::minute_now() const {
    return static_cast<std::uint64_t>(std::chrono::floor<std::chrono::minutes>(clock_.now() - origin_).count()) + 1;
}

void CallbackMinutes::record_hook_callback_minute(Duration duration) {
    const auto us = microseconds(duration + 1us - Duration(1));  // rounded up
    const std::uint64_t minute = minute_now();
    Slot& slot = slots_[minute % slots_.size()];
    slot.writes.fetch_add(1, std::memory_order_acq_rel);
    if (slot.minute.load(std::memory_order_relaxed) != minute) {
        for (auto* counter : {&slot.calls, &slot.over_1_ms, &slot.max_us}) counter->store(0, std::memory_order_relaxed);
        for (auto& bucket : slot.buckets) bucket.store(0, std::memory_order_relaxed);
        slot.minute.store(minute, std::memory_order_relaxed);
    }
    add(slot.buckets[bucket_of(us)]);
    raise(slot.max_us, us);
    if (us > 1'000) add(slot.over_1_ms);
    add(slot.calls);
    slot.writes.fetch_add(1, std::memory_order_release);
}

std::optional<CallbackMinutes::Reading> CallbackMinutes::read(const Slot& slot, std::uint64_t minute) const {
    for (int tries = 0; tries < 3; ++tries) {
        const std::uint64_t writes = slot.writes.load(std::memory_order_acquire);
        if (writes % 2 != 0) continue;
        Reading reading{.calls = slot.calls, .over_1_ms = slot.over_1_ms};
        const std::uint64_t wanted = (reading.calls * 99 + 99) / 100;
        std::uint64_t seen = 0;
        for (std::size_t bucket = 0; wanted > 0 && bucket < slot.buckets.size(); ++bucket) {
            seen += slot.buckets[bucket];
            if (seen < wanted) continue;
            reading.p99_us = std::min(slot.max_us.load(), upper_bound_of(bucket));
            break;
        }
        std::atomic_thread_fence(std::memory_order_acquire);
        if (slot.writes.load(std::memory_order_relaxed) == writes && slot.minute == minute) return reading;
    }
    return {};
}

Json CallbackMinutes::hook_minute_entry(std::uint64_t minute) const {
    Json entry =
        Json::object({{"minuteStartUnixMs", origin_unix_ms_ + static_cast<std::int64_t>(minute - 1) * 60'000}});
    const Slot& slot = slots_[minute % slots_.size()];
    const auto reading = slot.minute == minute ? read(slot, minute) : Reading();
    if (!reading) entry.set("snapshotBusy", true);
    entry.set("callbackCount", reading ? Json(reading->calls) : Json());
    entry.set("p99Us", reading ? Json(reading->p99_us) : Json());
    entry.set("over1Ms", reading ? Json(reading->over_1_ms) : Json());
    return entry;
}

Json CallbackMinutes::to_json() const {
    const std::uint64_t now = minute_now();
    Json minutes = Json::array();
    for (std::uint64_t minute = now > slots_.size() ? now - slots_.size() + 1 : 1; minute <= now; ++minute)
        minutes.push(hook_minute_entry(minute));
    return minutes;
}

}
