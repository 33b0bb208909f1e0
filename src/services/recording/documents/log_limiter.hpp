#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"

namespace tarnivel::recording {

// Keeps what fails again and again from flooding the log. A fingerprint names one kind of message.
class RecordingLogLimiter {
public:
    // How many were held back since the last one that was let through; nothing when this one is held back too.
    std::optional<std::uint64_t> admit(std::string_view fingerprint, std::uint64_t now_ms);
    Json snapshot() const;

private:
    struct Entry {
        std::uint64_t last_logged_ms = 0;  // 0: never
        std::uint64_t suppressed = 0;
    };
    struct State {
        std::map<std::string, Entry, std::less<>> entries;
        std::uint64_t window_started_ms = 0;  // 0: none yet
        std::uint64_t accepted_in_window = 0;
        std::uint64_t accepted = 0;
        std::uint64_t rate_limited = 0;
        std::uint64_t duplicates = 0;
    };
    Guarded<State> state_;
};

RecordingLogLimiter& recording_log_limiter();  // the program's one

inline std::optional<std::uint64_t> admit_recording_diagnostic_log(std::string_view fingerprint, std::uint64_t now_ms) {
    return recording_log_limiter().admit(fingerprint, now_ms);
}

}
