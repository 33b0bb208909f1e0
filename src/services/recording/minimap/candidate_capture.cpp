/*
 * Asks the sidecar at each beat for the candidate frames after the writer's cursor, while a match
 * is recorded whose queue is_classic_queue accepts, and hands the answer to that writer. The
 * recording is looked up before the request and again after it, since the session may change while
 * the answer is on its way.
 */
#include "services/recording/minimap/candidate_capture.hpp"
#include "services/bridge/match_beat.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/sidecar/minimap_recording.hpp"

namespace tarnivel::recording {

void MinimapCandidateCapture::run(const Scope& scope) {
    bridge::MatchBeat twice_a_second(recorder_.context.bridge, 500ms);
    while (twice_a_second.wait(scope) && !recorder_.ending) take_next(scope);
}

std::optional<RecordingTarget> MinimapCandidateCapture::minimap_candidate_context() const {
    auto recording = recording_target(recorder_);
    return recording && sidecar::is_classic_queue(recording->queue_id) ? std::move(recording) : std::nullopt;
}

void MinimapCandidateCapture::take_next(const Scope& scope) {
    constexpr std::size_t most_frames = 128;
    const auto recording = minimap_candidate_context();
    if (!recording) return;
    // A new session gets a new writer, whose cursor starts at 0 and whose file lies in that
    // session's folder.
    if (!writer_ || writer_->session_id() != recording->session_id)
        writer_.emplace(recording->session_id, recording->folder);

    auto answer = minimap_candidates(scope, sidecar_, recording->game_id, writer_->cursor());
    // False when the answer names no usable source or the cursor has just gone back to 0; the next
    // pass then asks again.
    if (!answer || !writer_->follow_source(*answer)) return;
    const Json& frames = std::as_const(*answer)["frames"];
    const auto now = minimap_candidate_context();
    if (frames.is_array() && frames.size() <= most_frames && now && now->session_id == recording->session_id)
        writer_->take(*std::move(answer), recording->started_at_ms, recorder_.now_ms());
}

}
