/*
 * Finds the recording that something seen now may be added to, and copies what callers need, so
 * that they can use it after the state's lock is gone. The session must belong to the present
 * account binding and match the present identity.
 */
#include "services/recording/minimap/recording_target.hpp"
#include "base/game/game_phase.hpp"
#include "services/recording/session/recorder.hpp"

namespace tarnivel::recording {

std::optional<RecordingTarget> recording_target(const Recorder& recorder) {
    if (recorder.ending || !recorder.signed_in() || !is_playing(recorder.phase())) return {};
    const std::uint64_t generation = settings::account_binding_generation();
    const SessionIdentity current = current_recording_identity(recorder.context.bridge);
    const auto state = recorder.state.lock();
    if (!state->session || state->session->binding_generation != generation ||
        recording_identity_check(state->session->identity, current) != IdentityMatch::matched)
        return {};
    const RecordingSession& session = *state->session;
    // The game's id is taken without another test, so a matched identity must have one.
    return RecordingTarget{session.folder,  session.id,       session.started_at_ms, *session.identity.game_id,
                           session.segment, session.queue_id, session.mode};
}

}
