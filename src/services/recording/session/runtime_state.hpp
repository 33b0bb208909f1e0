#pragma once
#include <memory>
#include <optional>
#include <string>
#include "base/game/game_phase.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

// What others may know of the recorder. Readers copy what they need and let go of the lock.
struct RecordingRuntimeState {
    std::shared_ptr<const RecordingSession> session;  // as it was after the last step; none: nothing is recorded
    Json last_completed;  // the diagnostic of the last recording that ended; null when there is none
    std::uint64_t updated_at_ms = 0;
    std::string status = "disabled";
    GamePhase last_phase{};
    std::optional<std::string> last_error;
    bool video_allowed = false;
    bool telemetry_allowed = false;
};

}
