/*
 * Decides whether a diagnostic message may be logged, by two limits: one fingerprint at most once
 * in 30 seconds, and 12 messages of all kinds in a window of 60 seconds. The entries and counters
 * are shared by all callers and touched only under the lock, both in admit and in snapshot.
 */
#include "services/recording/documents/log_limiter.hpp"

namespace tarnivel::recording {

namespace {
constexpr std::uint64_t window_ms = 60'000;
constexpr std::uint64_t duplicate_window_ms = 30'000;
constexpr std::uint64_t most_in_window = 12;
constexpr std::size_t many_fingerprints = 64;

// A clock that was set back counts as no time at all.
std::uint64_t since(std::uint64_t then, std::uint64_t now) { return now > then ? now - then : 0; }
}

std::optional<std::uint64_t> RecordingLogLimiter::admit(std::string_view fingerprint, std::uint64_t now) {
    const auto state = state_.lock();
    // Done before the lookup below, so the entry in use can't be erased. Entries logged within the
    // last minute stay, even if there are more than 64.
    if (state->entries.size() >= many_fingerprints)
        std::erase_if(state->entries, [&](const auto& entry) {
            return entry.second.last_logged_ms == 0 || since(entry.second.last_logged_ms, now) >= window_ms;
        });
    // The window doesn't slide: a new one starts with the first message that comes after the old
    // one ended.
    if (state->window_started_ms == 0 || since(state->window_started_ms, now) >= window_ms) {
        state->window_started_ms = now;
        state->accepted_in_window = 0;
    }

    Entry& entry = state->entries.try_emplace(std::string(fingerprint)).first->second;
    // Logged at 100000, a message is held back at 120000. At 130000 it is no longer a repetition
    // and, if the window has room, returns 1.
    const bool repeated = entry.last_logged_ms > 0 && since(entry.last_logged_ms, now) < duplicate_window_ms;
    if (repeated || state->accepted_in_window >= most_in_window) {
        ++entry.suppressed;
        ++(repeated ? state->duplicates : state->rate_limited);
        return {};
    }
    // Not touched when a message is held back, so constant repetition can't silence it for good.
    entry.last_logged_ms = now;
    ++state->accepted_in_window;
    ++state->accepted;
    return std::exchange(entry.suppressed, 0);
}

Json RecordingLogLimiter::snapshot() const {
    const auto state = state_.lock();
    return Json::object({{"acceptedInWindow", state->accepted_in_window},
                         {"acceptedTotal", state->accepted},
                         {"activeFingerprints", state->entries.size()},
                         {"duplicateSuppressed", state->duplicates},
                         {"duplicateWindowMs", duplicate_window_ms},
                         {"rateLimitPerWindow", most_in_window},
                         {"rateLimited", state->rate_limited},
                         {"schemaVersion", "recording_diagnostic_log_limiter_v1"},
                         {"windowMs", window_ms},
                         {"windowStartedAtUnixMs", state->window_started_ms}});
}

RecordingLogLimiter& recording_log_limiter() {
    static RecordingLogLimiter limiter;
    return limiter;
}

}
