/*
 * Decides on each tick whether a recording begins, goes on or ends, and has a sample taken when
 * one is due. run() does its housekeeping first, then asks about sign-in, mode, end of match and
 * gate, and after that creates or follows a session. Phase, mode and sign-in are read once when
 * the tick is built, while the checks after slow calls ask the recorder anew. Whether a sample was
 * due or, on a classic map, not, the stop reasons are looked at again, so a setting changed
 * meanwhile closes the recording. The tick mutex is held throughout, so two ticks of one recorder
 * can't overlap.
 */
#include "base/core/log.hpp"
#include "base/game/live_snapshot.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/recording/documents/log_limiter.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "services/recording/session/collection.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/recording/session/sample_cadence.hpp"

// Once a second: what should be recorded at this moment? The first thing that there is to do is done.
namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
constexpr std::uint64_t usual_interval_ms = 2000;

using View = bridge::LiveGameSessionView;

class SessionTick {
public:
    SessionTick(Recorder& recorder, const Scope& scope, std::uint64_t elapsed_ms)
        : recorder_(recorder), scope_(scope), elapsed_ms_(elapsed_ms) {}

    Result<> run();

private:
    void note_phase_recovery();
    void maintain_storage();
    bool is_game_left() const;
    void publish_conditions();
    Result<> wait_for_match();
    Result<bool> may_begin();  // false: not on this map
    Result<> follow_session();
    Result<> wait_for_identity(bool match_runs);
    Result<> sample();
    Result<> after_pass(const PassOutcome& outcome);
    Result<> between_samples(const live_client::SharedSnapshot& snapshot, const std::optional<LifeObservation>& life);

    Result<live_client::SharedSnapshot> ask_game(Duration oldest = 1s);
    Result<> finish(std::string_view reason);
    Result<> finish_if_over();  // or when a setting has changed; tells pages in any case

    Recorder& recorder_;
    const Scope& scope_;
    const std::uint64_t elapsed_ms_;
    // The order of these members matters: mode_ is worked out from smooth_, and gate_ from view_
    // and phase_, so each has to be declared after what it reads.
    const bool smooth_ = recorder_.smooth_mode_applies(), signed_in_ = recorder_.signed_in();
    const std::optional<CollectionMode> mode_ = collection_mode(recorder_.context.settings, smooth_);
    const GamePhase phase_ = recorder_.phase();
    const View view_ = recorder_.live_game();
    const bool gate_ = recording_collection_gate(view_, phase_, recorder_.has_session());
    // Filled by may_begin(), so that sample() needn't ask a second time within the same tick.
    live_client::SharedSnapshot snapshot_;  // when the game was asked before
};

Result<> SessionTick::run() {
    constexpr Duration between_questions = 2min;
    forget_read_samples(between_questions);
    static_cast<void>(recorder_.context.settings.write_late());  // a notice may wait for room on the disk
    note_phase_recovery();
    maintain_storage();
    // Stands before the early returns, so that the published state is up to date whichever way the
    // tick ends.
    publish_conditions();

    if (!signed_in_) {
        TRY(finish("auth_required"));
        // finish() has already told the pages, but before this status was set, so they are told
        // again.
        recorder_.set_status("auth_required");
        emit_recording_state(recorder_);
        return {};
    }
    // Smooth mode is named as the reason only if there would have been something to record;
    // otherwise it is plain "disabled".
    if (!mode_) return finish(smooth_ && gate_ ? "smooth_mode" : "disabled");
    if (recorder_.match_is_over()) return finish("phase-exit");
    if (!gate_) return wait_for_match();

    // The tick doesn't end here: with the old recording closed, one in the new mode can begin at
    // once.
    if (const auto active = recorder_.active_mode(); active && active != mode_)
        TRY(finish(smooth_ ? "smooth_mode" : "collection_mode_changed"));
    if (!recorder_.has_session()) {
        if (!TRY(may_begin())) return {};
        // may_begin() may have waited for the game, so the sign-in is asked anew instead of
        // relying on signed_in_.
        if (!recorder_.signed_in()) return {};
        TRY(create_session(recorder_, *mode_));
    }
    return follow_session();
}

void SessionTick::note_phase_recovery() {
    if (!is_playing(phase_)) return;
    std::optional<std::uint64_t> since;
    // The swap takes the start of the conflict out of the session, so one conflict is reported at
    // most once, even if the limiter holds the line back.
    if (recorder_.active) since.swap(recorder_.active->phase_conflict_since_ms);
    const std::uint64_t now = recorder_.now_ms();
    const auto held_back =
        since ? admit_recording_diagnostic_log("gameflow_phase_conflict_recovered", now) : std::nullopt;
    if (held_back)
        log::info(target, "recording: gameflow phase recovered after clock conflict",
                  {{"event", "gameflow_phase_conflict_recovered"},
                   {"raw_phase", game_phase_label(bridge::current_raw_gameflow_phase(recorder_.context.bridge))},
                   {"effective_phase", game_phase_label(phase_)},
                   {"duration_ms", now - std::min(now, *since)},
                   {"suppressed_since_last", *held_back}});
}

// While no match is near, there is time to tidy up.
void SessionTick::maintain_storage() {
    if (!signed_in_ || !mode_ || gate_ || view_.state == View::State::pending) return;
    if (!recorder_.has_session()) {
        finish_interrupted_sessions(recorder_);
        recorder_.official.retry_pending_official_archives();
    }
    if (recorder_.idle_maintenance_started || !auto_cleanup_enabled()) return;
    // Set before the work starts, so that the following ticks don't start it again.
    recorder_.idle_maintenance_started = true;
    start_storage_maintenance(recorder_, "recording: automatic idle storage maintenance finished");
}

// The client offers to go back into the match, and nothing of it can be seen: its window wasn't closed by the end.
bool SessionTick::is_game_left() const {
    if (phase_ != GamePhase::reconnect) return false;
    const auto video = recorder_.video.running();
    // No running film and one that has ended both count as seeing nothing of the match.
    return !video || video->has_ended();
}

void SessionTick::publish_conditions() {
    // Asked before the state is locked, so that the lock isn't held while the video is looked up.
    const bool game_left = is_game_left();
    const auto state = recorder_.state.lock();
    state->video_allowed = mode_ == CollectionMode::video_and_telemetry && signed_in_;
    state->telemetry_allowed = signed_in_ && telemetry_collection_allowed(recorder_.context.settings);
    state->last_phase = phase_;
    if (recorder_.active) {
        // Once set it stays set, even if the player comes back. It needs a video that had started;
        // without one this says nothing about the film.
        recorder_.active->game_left |= game_left && recorder_.active->video.started_at_ms;
        // While a recording is active its own steps set the status; the texts below are for the
        // time without one.
        return;
    }
    if (!signed_in_)
        state->status = "auth_required";
    else if (!mode_)
        state->status = "disabled";
    else if (!gate_)
        state->status = view_.state == View::State::pending ? "waiting_for_match_confirmation" : "idle";
}

Result<> SessionTick::wait_for_match() {
    // Asking the game is what tells whether there is one.
    if (view_.state == View::State::pending) static_cast<void>(ask_game());
    emit_recording_state(recorder_);
    return {};
}

Result<bool> SessionTick::may_begin() {
    // Only telemetry depends on the map before it begins. A recording with video may begin
    // anywhere, and SessionVideo::run() looks at the map itself.
    if (mode_ != CollectionMode::telemetry_only) return true;
    snapshot_ = TRY(ask_game());
    if (snapshot_map_id(snapshot_->document) == summoners_rift) return true;
    recorder_.set_status("telemetry_waiting_for_supported_map");
    emit_recording_state(recorder_);
    return false;
}

Result<> SessionTick::follow_session() {
    // Creating the session may have taken a while, so the end of the match is asked for once more.
    if (recorder_.match_is_over()) return finish("phase-exit");
    if (!recorder_.active) return {};

    IdentityMatch identity{};
    {
        // Held across the video transition too: the identity can't change between the comparison
        // and the pause or resume that follows from it.
        settings::IdentityChange none_meanwhile;
        identity = recorder_.identity_of(*recorder_.active);
        // Undecided pauses the video just as a mismatch does; filming goes on once the identity is
        // certain. A transition that fails is logged and doesn't stop the tick.
        const Result<> moved =
            identity == IdentityMatch::matched ? recorder_.video.resume() : recorder_.video.pause_for_identity();
        if (!moved)
            log::error(target, "recording: identity video transition failed", {{"error", moved.error().text()}});
    }
    if (identity == IdentityMatch::mismatch) return finish("account_binding_changed");
    if (identity == IdentityMatch::undecided)
        return wait_for_identity(is_playing(phase_) && view_.state != View::State::pending);
    return sample();
}

Result<> SessionTick::wait_for_identity(bool match_runs) {
    recorder_.set_status("waiting_for_identity");
    if (match_runs) {
        emit_recording_state(recorder_);
        return {};
    }
    // The answer itself isn't needed. Asking may settle whether the match is over, which the next
    // line then looks at.
    static_cast<void>(ask_game());
    return finish_if_over();
}

Result<> SessionTick::sample() {
    RecordingSession& session = *recorder_.active;
    // May be a null pointer without an error, when nobody has asked yet. run_session_pass() then
    // asks the game itself.
    Result<live_client::SharedSnapshot> snapshot = snapshot_;
    // Elsewhere the interval never changes, so the game is only asked when a sample is due.
    if (!snapshot_ && session.classic_map) snapshot = ask_game(900ms);
    const live_client::SharedSnapshot known = snapshot.value_or(nullptr);
    const auto life = known ? life_observation_from_snapshot(*known) : std::nullopt;

    // Without an answer the last interval is kept, or 2000 ms if there has been none.
    const std::uint64_t interval = known ? live_client_sample_interval_ms(session, *known, life)
                                         : session.cadence.interval_ms.value_or(usual_interval_ms);
    // An empty result means that no sample is due. What counts below is whether there is a number,
    // not its size: a 0 is due with none skipped.
    const auto missed = sample_cadence_due(session.cadence, elapsed_ms_, interval);
    if (missed) session.integrity.add_skipped(*missed);
    if (!missed) return session.classic_map ? between_samples(known, life) : Result<>();
    // An error from the game matters only when a sample is due; between samples it is passed over.
    if (!snapshot) return after_pass({.result = std::unexpected(snapshot.error())});
    return after_pass(run_session_pass(recorder_, scope_, known));
}

Result<> SessionTick::between_samples(const live_client::SharedSnapshot& snapshot,
                                      const std::optional<LifeObservation>& life) {
    if (const auto reason = session_stop_reason(recorder_)) return finish(*reason);
    if (recorder_.match_is_over()) return finish("phase-exit");
    // Keeps the life observation alone, without a full sample, so the sample count stays as it is.
    if (snapshot && life) record_life_observation(recorder_, *snapshot, *life);
    return {};
}

Result<> SessionTick::after_pass(const PassOutcome& outcome) {
    const bool failed = !outcome.result;
    // Told apart because a game that has fallen silent fits the end of a match, while other
    // failures don't.
    const bool no_answer = failed && outcome.result.error().message() == fetch_failed;
    if (const auto reason = session_stop_reason(recorder_)) {
        // Must come before finish(), as the count goes into the active session.
        if (failed && !outcome.wrote_sample) checkpoint_sample_integrity(recorder_);
        return finish(*reason);
    }
    // After a failure other than silence the match isn't closed here; the failure is noted first
    // and the next tick decides.
    if ((!failed || no_answer) && recorder_.match_is_over()) return finish("phase-exit");
    // A pass that ended quietly without a sample counts as dropped too. If the pass has closed the
    // recording, there is no active session and nothing is counted.
    if (!outcome.wrote_sample) checkpoint_sample_integrity(recorder_);
    // Silence while the match is unconfirmed is to be expected, so it isn't noted as a failure.
    if (no_answer && recorder_.live_game().state == View::State::pending)
        log::debug(target, "recording: waiting for match-exit confirmation");
    else if (failed)
        note_tick_failure(recorder_, outcome.result.error());
    emit_recording_state(recorder_);
    return {};
}

Result<live_client::SharedSnapshot> SessionTick::ask_game(Duration oldest) {
    return in(fetch_failed, recorder_.game.fetch_live_client_snapshot(scope_.within(2s), oldest));
}

Result<> SessionTick::finish(std::string_view reason) {
    // If closing fails, the error goes to the caller and the pages aren't told.
    TRY(finalize_session(recorder_, reason));
    emit_recording_state(recorder_);
    return {};
}

Result<> SessionTick::finish_if_over() {
    if (const auto reason = session_stop_reason(recorder_)) return finish(*reason);
    if (recorder_.match_is_over()) return finish("phase-exit");
    emit_recording_state(recorder_);
    return {};
}

}

Result<> prepare_and_run_session(Recorder& recorder, const Scope& scope, std::uint64_t elapsed_ms) {
    const std::unique_lock tick(recorder.tick);
    // Read with the mutex held, since the wait for an earlier tick may have lasted until the
    // recorder began to end.
    if (recorder.ending) return {};
    return SessionTick(recorder, scope, elapsed_ms).run();
}

std::optional<std::string_view> session_stop_reason(const Recorder& recorder) {
    const auto active = recorder.active_mode();
    if (!active) return {};
    if (!recorder.signed_in()) return "auth_required";
    const settings::Settings& settings = recorder.context.settings;
    const bool smooth = recorder.smooth_mode_applies(), telemetry = active == CollectionMode::telemetry_only;
    // Once the match is over, that is why the recording ends.
    if (telemetry && should_record_video(settings) && recorder.match_is_over()) return {};
    const auto mode = collection_mode(settings, smooth);
    if (mode == active) return {};
    // A video recording under smooth mode gives "smooth_mode", a telemetry one that should now
    // have video "collection_mode_changed", and one for which no mode is left "disabled".
    if (smooth && !telemetry) return "smooth_mode";
    return mode ? "collection_mode_changed" : "disabled";
}

// Counts one lost sample and writes the documents at once, so the count is kept even if no further
// sample follows. A failed write is only logged.
void checkpoint_sample_integrity(Recorder& recorder) {
    if (!recorder.active) return;
    recorder.active->integrity.add_dropped(1);
    if (auto written = recorder.documents.write(*recorder.active, recorder.phase(), recorder.now_ms()); !written)
        log::warn(target, "recording: sample integrity checkpoint failed", {{"error", written.error().text()}});
}

}
