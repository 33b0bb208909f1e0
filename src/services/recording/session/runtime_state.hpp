#pragma once
#include <optional>
#include <string>
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

// What the recorder keeps between its ticks. Readers copy what they need and let go of the lock.
struct RecordingRuntimeState {
    std::optional<RecordingSession> session;
    Json last_completed;  // the diagnostic of the last recording that ended; null when there is none
    std::uint64_t updated_at_ms = 0;
    std::string status = "disabled";
    std::string last_phase;
    std::optional<std::string> last_error;
    bool video_allowed = false;
    bool telemetry_allowed = false;
};

}
