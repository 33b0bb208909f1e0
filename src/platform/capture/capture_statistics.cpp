/*
 * Adds up what capture attempts and detector runs cost, in buckets of one wall-clock minute. Both
 * record methods lock the shared deque, let current() find or open the bucket of this minute, and
 * then find or make the entry for their backend or reason in it. A bucket is opened only when
 * something is recorded, so quiet minutes leave gaps. minutes() describes a copy of the deque as
 * JSON.
 */
#include "platform/capture/capture_statistics.hpp"
#include <algorithm>
#include <array>
#include <cmath>

namespace tarnivel {

namespace {

constexpr std::size_t most_minutes = 60;

// The entry of that name, made when there is none yet
template <class Entry, class Name>
Entry& entry_of(std::vector<Entry>& entries, Name Entry::*name, Name wanted) {
    // Searches by the member passed as projection. The reference returned lasts only until the
    // vector grows again, so callers use it at once.
    const auto found = std::ranges::find(entries, wanted, name);
    if (found != entries.end()) return *found;
    Entry& added = entries.emplace_back();
    added.*name = wanted;
    return added;
}

}

void CaptureStatistics::Cost::add(double ms) {
    ++count;
    // A NaN or infinite time would spoil the total for good and a negative one would lower it.
    // Such an attempt is still counted, but adds no time.
    if (!std::isfinite(ms) || ms < 0) return;
    total_ms += ms;
    max_ms = std::max(max_ms, ms);
}

CaptureStatistics::Minute& CaptureStatistics::current(std::deque<Minute>& minutes) const {
    constexpr std::int64_t minute_ms = 60'000;
    // Rounds down to the whole minute: 125'000 ms less the remainder of 5'000 starts at 120'000.
    const std::int64_t now = clock_.unix_ms(), start = now - now % minute_ms;
    if (!minutes.empty() && start < minutes.back().start_unix_ms) minutes.clear();  // the wall clock went back
    // Comparing the newest bucket is enough because the starts ascend, which the clearing above
    // preserves.
    if (minutes.empty() || minutes.back().start_unix_ms != start) {
        if (minutes.size() == most_minutes) minutes.pop_front();
        minutes.push_back({.start_unix_ms = start, .backends = {}, .detector = {}});
    }
    return minutes.back();
}

void CaptureStatistics::record(const CaptureReport& report) {
    if (report.attempts.empty()) return;
    const auto minutes = minutes_.lock();
    for (const CaptureAttempt& attempt : report.attempts) {
        // The bucket is looked up for each attempt, so a report that crosses the end of a minute
        // is split between two.
        BackendMinute& minute = entry_of(current(*minutes).backends, &BackendMinute::backend, attempt.backend);
        minute.cost.add(attempt.elapsed_ms);
        // Captured and failed together make up the count; a black frame is counted as failed and
        // once more on its own.
        ++(attempt.failure ? minute.failed : minute.captured);
        if (attempt.failure == CaptureStatus::black_frame) ++minute.black_frames;
    }
}

void CaptureStatistics::record_detector_attempt(DetectorAttemptReason reason, Duration duration) {
    const auto minutes = minutes_.lock();
    entry_of(current(*minutes).detector, &DetectorMinute::reason, reason)
        .cost.add(std::chrono::duration<double, std::milli>(duration).count());
}

Json CaptureStatistics::minutes() const {
    // Indexed by the value of DetectorAttemptReason, so the order and number of names must match
    // the enum.
    static constexpr std::array<std::string_view, 3> reasons = {"idle", "panel_miss", "weak_slot"};
    const auto minutes = minutes_.copy();
    Json described = Json::array();
    for (const Minute& minute : minutes) {
        Json backends = Json::array(), detector = Json::array();
        for (const auto& [backend, cost, captured, failed, black_frames] : minute.backends)
            backends.push(Json::object({{"backend", backend},
                                        {"count", cost.count},
                                        {"captured", captured},
                                        {"failed", failed},
                                        {"blackFrames", black_frames},
                                        {"totalMs", cost.total_ms},
                                        {"maxMs", cost.max_ms}}));
        for (const auto& [reason, cost] : minute.detector)
            detector.push(Json::object({{"reason", reasons[static_cast<std::size_t>(reason)]},
                                        {"count", cost.count},
                                        {"totalMs", cost.total_ms},
                                        {"maxMs", cost.max_ms}}));
        described.push(Json::object({{"minuteStartUnixMs", minute.start_unix_ms},
                                     {"backends", std::move(backends)},
                                     {"ddaAcquired", 0},
                                     {"ddaNoFrame", 0},
                                     {"detector", std::move(detector)}}));
    }
    return described;
}

}
