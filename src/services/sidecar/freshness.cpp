/*
 * Judges each frame by its cursor and times, and estimates from the distance between accepted
 * frames how long one stays valid. Only an accepted frame moves the last cursor, the times and the
 * count; the learned interval hangs on the same path. A clock that goes back makes it forget its
 * frames but keeps the generation and the count. It has no lock of its own, so callers must keep
 * calls apart.
 */
#include "services/sidecar/freshness.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include "base/core/numbers.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr std::uint64_t clocks_differ_ms = 250;
constexpr std::uint64_t longest_interval_ms = 2500, least_tolerance_ms = 250;
constexpr std::size_t intervals_to_learn_from = 4;
constexpr std::uint64_t usual_interval_ms = 250, spare_ms = 500;
constexpr std::uint64_t least_freshness_ms = 1200, longest_freshness_ms = 3000;

}

void FreshnessTracker::reset() {
    ++generation_;
    // Counted apart from generation_, which bump_source_generation raises too: source_freshness
    // tells resets, not pauses.
    ++resets_;
    accepted_ = 0;
    forget_frames();
}

void FreshnessTracker::forget_frames() {
    last_accepted_ms_.reset();
    last_capture_ms_.reset();
    last_cursor_.reset();
    intervals_.clear();
    learned_interval_.reset();
}

FreshnessTracker::Acceptance FreshnessTracker::accept_observation(const Json& document, std::uint64_t now_ms,
                                                                  std::uint64_t generation) {
    if (generation != generation_) return Acceptance::rejected;
    auto cursor = parse_observation_cursor(document);
    if (!cursor) return Acceptance::rejected;
    // With the last cursor gone, the next frame is judged without a predecessor. Otherwise all
    // frames would look old until the clock caught up.
    if (clock_went_back(last_accepted_ms_.value_or(0), now_ms)) forget_frames();
    const std::uint64_t cutoff = now_ms + clocks_differ_ms;
    // Up to 250 ms ahead is put down to clocks that differ. The second half catches a last
    // acceptance that lies further ahead than that.
    if (cursor->captured && (cursor->captured->ended_ms > cutoff || last_accepted_ms_.value_or(0) > cutoff))
        return Acceptance::rejected;

    // Asked before the age, so a repeated frame that has grown old is still the same frame and not
    // a rejected one.
    if (last_cursor_ && *cursor == *last_cursor_) return Acceptance::same_frame;
    if (!observation_time_is_fresh(document, now_ms)) return Acceptance::rejected;
    if (last_cursor_) {
        if (!cursor_is_newer(*cursor, *last_cursor_)) return Acceptance::rejected;
        learn_interval(*cursor, now_ms);
    }
    last_accepted_ms_ = std::max(last_accepted_ms_.value_or(0), now_ms);
    last_capture_ms_.reset();
    // A capture time slightly ahead is cut to now, so it never lies in the future.
    if (cursor->captured) last_capture_ms_ = std::min(cursor->captured->ended_ms, now_ms);
    last_cursor_ = std::move(cursor);
    ++accepted_;
    return Acceptance::accepted;
}

void FreshnessTracker::learn_interval(const ObservationCursor& cursor, std::uint64_t now_ms) {
    const std::uint64_t before = last_accepted_ms_.value_or(now_ms);
    const std::uint64_t interval = now_ms > before ? now_ms - before : 0;
    // The caller has checked that there is a last cursor. A new source, no distance or a gap above
    // 2500 ms says nothing about the rate, so learning begins again.
    if (cursor.source != last_cursor_->source || interval == 0 || interval > longest_interval_ms) {
        intervals_.clear();
        learned_interval_.reset();
        return;
    }
    intervals_.push_back(interval);
    if (intervals_.size() > intervals_to_learn_from) intervals_.pop_front();
    // An unsteady window leaves the interval learned before in place.
    if (auto stable = stable_frame_interval()) learned_interval_ = stable;
}

std::optional<std::uint64_t> FreshnessTracker::stable_frame_interval() const {
    if (intervals_.size() != intervals_to_learn_from) return {};
    std::array<std::uint64_t, intervals_to_learn_from> sorted;
    std::ranges::copy(intervals_, sorted.begin());
    std::ranges::sort(sorted);
    const std::uint64_t sum = sorted[1] + sorted[2], median = sum / 2;
    // An eighth of the sum is a quarter of the median, but at least 250 ms. Intervals of 200, 240,
    // 260 and 900 have the median 250 and the tolerance 250; 900 is 650 away, so they aren't
    // steady.
    const std::uint64_t tolerance = std::max(sum / 8, least_tolerance_ms);
    const bool is_steady = median - sorted.front() <= tolerance && sorted.back() - median <= tolerance;
    return is_steady ? std::optional(median) : std::nullopt;
}

std::optional<ObservationSource> FreshnessTracker::last_source() const {
    return last_cursor_ ? last_cursor_->source : std::nullopt;
}

std::uint64_t FreshnessTracker::fresh_for_ms(double source_fps) const {
    std::uint64_t interval = usual_interval_ms;
    // The cap keeps the conversion to an integer in range for tiny rates. A rate of 4 gives 250 +
    // 500 = 750 ms, raised to 1200; a rate of 1 gives 1500.
    if (std::isfinite(source_fps) && source_fps > 0)
        interval = static_cast<std::uint64_t>(std::min(std::ceil(1000 / source_fps), 1e9));
    // What was learned can only lengthen the time, never shorten it.
    if (learned_interval_) interval = std::max(interval, *learned_interval_);
    return std::clamp(interval + spare_ms, least_freshness_ms, longest_freshness_ms);
}

Json FreshnessTracker::source_freshness(std::uint64_t fresh_for_ms) const {
    const auto source = last_source();
    return Json::object({{"sourceInstanceId", source ? source->instance_id : own_instance_id_},
                         {"sourceGeneration", source ? source->generation : resets_},
                         {"observationSeq", source ? last_cursor_->sequence : accepted_},
                         {"freshForMs", fresh_for_ms}});
}

}
