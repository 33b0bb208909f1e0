#pragma once
#include <deque>
#include "base/core/async.hpp"
#include "platform/capture/region.hpp"

namespace tarnivel {

// Why a search for texts in the game's picture was made
enum class DetectorAttemptReason : std::uint8_t { idle, panel_miss, weak_slot };

// What captures and searches for texts cost, minute by minute, for the last sixty minutes that had any.
class CaptureStatistics {
public:
    explicit CaptureStatistics(Clock& clock) : clock_(clock) {}

    void record(const CaptureReport& report);
    void record_detector_attempt(DetectorAttemptReason reason, Duration duration);
    Json minutes() const;  // the oldest first

private:
    struct Cost {
        std::uint64_t count = 0;
        double total_ms = 0, max_ms = 0;
        void add(double ms);
    };
    struct BackendMinute {
        std::string_view backend;
        Cost cost;
        std::uint64_t captured = 0, failed = 0, black_frames = 0;
    };
    struct DetectorMinute {
        DetectorAttemptReason reason{};
        Cost cost;
    };
    struct Minute {
        std::int64_t start_unix_ms = 0;
        std::vector<BackendMinute> backends;  // in the order of their first attempt
        std::vector<DetectorMinute> detector;
    };
    Minute& current(std::deque<Minute>& minutes) const;

    Clock& clock_;
    Guarded<std::deque<Minute>> minutes_;
};

}
