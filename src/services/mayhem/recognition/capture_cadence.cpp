/*
 * Decides from times passed in by the caller when to look at the game again and when to repeat
 * costly searches. CaptureCadence slows passes down once a match is old and its panel long absent.
 * RereadPolicy picks an interval by how lately an offer was seen and leaves the counting to
 * Throttle.
 */
#include "services/mayhem/recognition/capture_cadence.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr Duration beat = 100ms, slow_beat = 500ms, boost_lasts = 20s;

}

void CaptureCadence::begin_match(std::uint64_t generation, TimePoint now) {
    // Repeated calls within a match must not restart its first minute.
    if (match_ == generation) return;
    *this = {};
    match_ = generation;
    started_at_ = now;
}

void CaptureCadence::set_target(std::string_view window) {
    if (window == target_) return;
    target_ = window;
    absent_since_.reset();
    last_pass_.reset();
}

void CaptureCadence::note_panel(TimePoint now, bool present) {
    if (present)
        absent_since_.reset();
    else if (!absent_since_)
        absent_since_ = now;
}

void CaptureCadence::boost(TimePoint now) { boost_until_ = now + boost_lasts; }

bool CaptureCadence::is_slow(TimePoint now) const {
    return started_at_ && now - *started_at_ >= 60s && absent_since_ && now - *absent_since_ >= 5s &&
           (!boost_until_ || now >= *boost_until_);
}

Duration CaptureCadence::next_delay(TimePoint now) const {
    if (!is_slow(now) || !last_pass_) return beat;
    const Duration remaining = *last_pass_ + slow_beat - now;
    // Even when slow it wakes at least each beat, so a boost takes effect soon. With the last pass
    // 200 ms ago it waits 100 ms; at 450 ms, the remaining 50.
    return remaining > Duration::zero() && remaining <= beat ? remaining : beat;
}

bool CaptureCadence::should_start(TimePoint now) const {
    return !is_slow(now) || !last_pass_ || now - *last_pass_ >= slow_beat;
}

bool Throttle::try_pass(TimePoint now, Duration interval) {
    // A refused call leaves last_ alone, so frequent asking can't put off the next pass.
    if (last_ && now - *last_ < interval) return false;
    last_ = now;
    return true;
}

void RereadPolicy::restart(TimePoint now) {
    *this = {};
    settle_deadline_ = now + 20s;
}

void RereadPolicy::reset() {
    const auto deadline = settle_deadline_;
    *this = {};
    settle_deadline_ = deadline;
}

bool RereadPolicy::reread_due(TimePoint now) {
    const bool hot = last_seen_ && now - *last_seen_ < 5s;
    const bool has_settled = settled_ && (!settle_deadline_ || now >= *settle_deadline_);
    // A recent sighting outranks having settled.
    return rereads_.try_pass(now, hot ? 1s : has_settled ? 30s : 3s);
}

}
