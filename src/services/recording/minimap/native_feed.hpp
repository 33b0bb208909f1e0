#pragma once
#include "base/core/async.hpp"
#include "services/recording/minimap/recording_target.hpp"

namespace tarnivel::sidecar {
class SidecarCore;
}

namespace tarnivel::recording {

// Asks the sidecar for pictures of the minimap while a match is recorded to video. What can't be written ends that for
// this recording.
class NativeMinimapFeed {
public:
    NativeMinimapFeed(Recorder& recorder, sidecar::SidecarCore& sidecar) : recorder_(recorder), sidecar_(sidecar) {}

    void run(const Scope& scope);  // to the end of the program
    void take_next(const Scope& scope);

private:
    std::optional<RecordingTarget> pictured_recording() const;
    void follow(const std::optional<RecordingTarget>& recording);
    void allow_pictures(std::optional<std::int64_t> game_id);

    Recorder& recorder_;
    sidecar::SidecarCore& sidecar_;
    std::string session_id_;  // of the last recording; empty for none
    std::uint64_t last_accepted_ms_ = 0;
    bool stopped_ = false;
};

}
