/*
 * Decides whether a way of capturing may be tried now and learns from how it went. `begin` hands
 * out a generation and `end` must bring it back, so that a result counts for the window, size and
 * backend it began with. Hard failures and black frames have separate counts and waits in one
 * state, which starts over when the key changes. The lock is held in each step but not during the
 * attempt.
 */
#include "platform/capture/retry.hpp"
#include <algorithm>

namespace tarnivel {

namespace {
constexpr int tolerated_failures = 3;
}

RetryCooldown::Key RetryCooldown::key_of(const CaptureTarget& target, std::string_view backend) {
    // The size is that of the content; moving the window doesn't change the key.
    return {target.hwnd_text, std::string(backend), target.client.width, target.client.height};
}

void RetryCooldown::State::restart(std::optional<Key> next) {
    *this = {.key = std::move(next), .generation = generation + 1, .hard_retry_at = {}, .black_retry_at = {}};
}

Captured<std::uint64_t> RetryCooldown::begin(const CaptureTarget& target, std::string_view backend) {
    const auto state = state_.lock();
    // A new key drops all counts and waits, and makes attempts still running under the old one
    // void.
    if (Key key = key_of(target, backend); state->key != key) state->restart(std::move(key));
    const TimePoint now = clock_.now();
    // Once the wait is over the count stays, so one more hard failure is enough for the next wait.
    if (!state->hard_retry_at || now >= *state->hard_retry_at) return state->generation;
    const auto wait = std::chrono::duration_cast<std::chrono::milliseconds>(*state->hard_retry_at - now).count();
    return std::unexpected(
        CaptureFailure{.status = CaptureStatus::capture_retry_cooldown,
                       .message = fmt::format("capture hard-failure retry waits {}ms before probing again", wait),
                       .target = target});
}

void RetryCooldown::end(std::uint64_t generation, std::optional<CaptureStatus> failure) {
    const auto state = state_.lock();
    if (state->generation != generation) return;
    if (!failure || is_soft_status(*failure)) {
        state->hard_failures = 0;
        state->hard_retry_at.reset();
    } else if (++state->hard_failures >= tolerated_failures) {
        // Capped at 5, which bounds the shift below: the third failure waits 500 ms, the fourth
        // 1000, the fifth and later ones 2000.
        state->hard_failures = std::min(state->hard_failures, tolerated_failures + 2);
        state->hard_retry_at = clock_.now() + 500ms * (1 << (state->hard_failures - tolerated_failures));
    }
}

RetryCooldown::Black RetryCooldown::black_frames_of(const CaptureTarget& target) const {
    const auto state = state_.lock();
    if (state->key != key_of(target, capture_backend_text(CaptureBackend::visible_picture))) return Black::unknown;
    return state->black_retry_at && clock_.now() < *state->black_retry_at ? Black::cooling : Black::usable;
}

void RetryCooldown::note_black_frame(const CaptureTarget& target, bool black) {
    const auto state = state_.lock();
    if (state->key != key_of(target, capture_backend_text(CaptureBackend::visible_picture))) return;
    // The count stops at 3 instead of starting over, so a single black frame after the half minute
    // brings the next one.
    state->black_frames = black ? std::min(state->black_frames + 1, tolerated_failures) : 0;
    if (state->black_frames == tolerated_failures)
        state->black_retry_at = clock_.now() + 30s;
    else
        state->black_retry_at.reset();
}

// Leaves no key, so the next `begin` starts anew, and an attempt still running can't report into
// the fresh state.
void RetryCooldown::reset() { state_.lock()->restart({}); }

}
