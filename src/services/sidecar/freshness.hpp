#pragma once
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "services/sidecar/observation_cursor.hpp"

namespace tarnivel::sidecar {

// Tells new frames from repeated, old and impossible ones, and learns from their distance for how long a frame counts.
class FreshnessTracker {
public:
    // The id stands for the sidecar as long as its frames name no source.
    explicit FreshnessTracker(std::string own_instance_id) : own_instance_id_(std::move(own_instance_id)) {}

    // Grows with every run of the sidecar and every pause. Who waits for an answer compares it before and after: what
    // belongs to an earlier run must change nothing.
    std::uint64_t generation() const { return generation_; }
    void bump_source_generation() { ++generation_; }
    void reset();  // forgets what it learned, and begins a new generation

    enum class Acceptance { accepted, same_frame, rejected };
    Acceptance accept_observation(const Json& document, std::uint64_t now_ms, std::uint64_t generation);

    // Of the last frame that was accepted
    const std::optional<ObservationCursor>& last_cursor() const { return last_cursor_; }
    std::optional<std::uint64_t> last_accepted_ms() const { return last_accepted_ms_; }
    std::optional<std::uint64_t> last_capture_ms() const { return last_capture_ms_; }
    std::optional<ObservationSource> last_source() const;

    // For how long a frame of a sidecar with this frame rate counts
    std::uint64_t fresh_for_ms(double source_fps) const;

    // `sourceInstanceId`, `sourceGeneration`, `observationSeq` and `freshForMs`, with which everything is stamped that
    // comes from the sidecar.
    Json source_freshness(std::uint64_t fresh_for_ms) const;

private:
    void forget_frames();
    void learn_interval(const ObservationCursor& cursor, std::uint64_t now_ms);
    std::optional<std::uint64_t> stable_frame_interval() const;

    std::string own_instance_id_;
    std::uint64_t generation_ = 0, resets_ = 0, accepted_ = 0;
    std::optional<std::uint64_t> last_accepted_ms_, last_capture_ms_;
    std::optional<ObservationCursor> last_cursor_;
    std::deque<std::uint64_t> intervals_;  // the last ones, of one source
    std::optional<std::uint64_t> learned_interval_;
};

}
