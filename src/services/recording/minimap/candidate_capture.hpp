#pragma once
#include <optional>
#include "base/core/async.hpp"
#include "services/recording/minimap/candidate_writer.hpp"
#include "services/recording/minimap/recording_target.hpp"

namespace tarnivel::sidecar {
class SidecarCore;
}

namespace tarnivel::recording {

// Copies what the sidecar took for icons on the minimap into the recording of a usual match, as far as the user agrees
// to reports of it.
class MinimapCandidateCapture {
public:
    MinimapCandidateCapture(Recorder& recorder, sidecar::SidecarCore& sidecar)
        : recorder_(recorder), sidecar_(sidecar) {}

    void run(const Scope& scope);  // to the end of the program
    void take_next(const Scope& scope);

private:
    std::optional<RecordingTarget> minimap_candidate_context() const;

    Recorder& recorder_;
    sidecar::SidecarCore& sidecar_;
    std::optional<MinimapCandidateWriter> writer_;  // of the last recording
};

}
