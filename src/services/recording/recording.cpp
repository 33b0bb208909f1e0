/*
 * Drives recording from the start of the program to its end. A task beats once a second and hands
 * each beat to prepare_and_run_session, with a slower rest between matches; further tasks write
 * the side files and follow the minimap. Records from elsewhere pass through offer, which checks
 * under the lock of the state whose match is running and queues a line for the side file task.
 * Whoever ends a session holds `tick`, and shut_down sets `ending` first so that nothing new comes
 * in.
 */
#include "services/recording/recording.hpp"
#include "base/core/monotonic.hpp"
#include "base/core/text.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/match_beat.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/lookup/source_index.hpp"
#include "services/recording/minimap/backfill_worker.hpp"
#include "services/recording/minimap/candidate_capture.hpp"
#include "services/recording/minimap/native_feed.hpp"
#include "services/recording/minimap/track_writer.hpp"
#include "services/recording/moments/reminder_capture.hpp"
#include "services/recording/session/collection.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/recording/session/state_payload.hpp"
#include "services/recording/setup/recording_setup.hpp"
#include "services/recording/storage/maintenance.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::recording {

namespace {

std::uint64_t milliseconds(Duration duration) {
    return static_cast<std::uint64_t>(std::chrono::duration_cast<std::chrono::milliseconds>(duration).count());
}

// Between matches a look every few seconds is enough. But what he switches in the settings shows there at once, and
// what becomes of it stands beside it.
void rest_in_lobby(const Recorder& recorder, bridge::MatchBeat& one_second, const Scope& scope) {
    // The two things that end the rest early: whether he is signed in, and the mode that his
    // settings lead to.
    const auto chosen = [&] {
        return std::pair(recorder.signed_in(),
                         collection_mode(recorder.context.settings, recorder.smooth_mode_applies()));
    };
    const auto before = chosen();
    // Rests for at most three beats. When a wait is broken off this merely returns, and the loop
    // of run_recorder finds out by its own wait.
    for (int seconds = 0; seconds < 3 && chosen() == before; ++seconds)
        if (!one_second.wait(scope)) return;
}

void run_recorder(Recorder& recorder, const Scope& scope) {
    Interval every_second(scope.clock(), 1s);
    bridge::MatchBeat lobby(recorder.context.bridge, {}, 1s);
    const TimePoint first = every_second.next();
    // The next beat is already set when the wait returns, so one second is taken off below to get
    // the beat that was just due. With the first at 10 s and the next at 13 s, 2 s have passed.
    while (every_second.wait(scope) && !recorder.ending) {
        // When the beat was due, not when it was heard: beside a game that is a little later, now more and now less,
        // and a sample that seemed to come too early would wait for the next beat.
        const Duration elapsed = every_second.next() - 1s - first;
        if (auto ticked = prepare_and_run_session(recorder, scope, milliseconds(elapsed)); !ticked) {
            // A failed beat is noted and the loop goes on, so one bad second doesn't end the
            // recording of later ones.
            const std::unique_lock tick(recorder.tick);
            note_tick_failure(recorder, ticked.error());
        }
        // The lock on the state lasts only as long as this condition, so it isn't held during the
        // rest. While there is a session the beat stays at one second.
        if (is_before_draft(recorder.phase()) && !recorder.state.lock()->session) rest_in_lobby(recorder, lobby, scope);
    }
}

// What the sidecar sees of the minimap, in all forms in which recordings keep it
void start_minimap_recording(Recorder& recorder, sidecar::SidecarCore& sidecar) {
    // The tasks keep references to the recorder and the sidecar, so both must outlive them.
    recorder.tasks.start("recording minimap track",
                         [&](const Scope& scope) { run_minimap_track_writer(scope, recorder, sidecar.minimap_track); });
    recorder.tasks.start("recording minimap pictures",
                         [&](const Scope& scope) { NativeMinimapFeed(recorder, sidecar).run(scope); });
    recorder.tasks.start("recording minimap candidates",
                         [&](const Scope& scope) { MinimapCandidateCapture(recorder, sidecar).run(scope); });
    recorder.tasks.start("minimaps of earlier matches", [&](const Scope& scope) {
        MinimapBackfill(MinimapBackfill::surroundings_of(recorder)).run(scope);
    });
}

// Hands a record to the active recording, if it is still this player's and this match's. The line is made under the
// lock of the state, so that no two get the same number; somebody else writes it. Doesn't wait for who holds the
// identity: it only looks whether that has changed meanwhile.
template <class MakeLine>
void offer(Recorder& recorder, std::string_view file, const SideFileStream& stream, MakeLine make_line) {
    if (recorder.ending) return;
    // Read before the identity and compared again under the lock. If the account changes in
    // between, say from generation 7 to 8, the identity may be the old one and the record is
    // dropped.
    const std::uint64_t generation = settings::account_binding_generation();
    const SessionIdentity current = current_recording_identity(recorder.context.bridge);
    const auto state = recorder.state.lock();
    if (!state->session || generation != settings::account_binding_generation() ||
        recording_identity_check(state->session->identity, current) != IdentityMatch::matched)
        return;
    // Called at most once and before offer returns. That is why callers may capture their record
    // by reference and move it into the line. A null line means that the record isn't wanted.
    Json line = make_line(*state->session, recorder.now_ms());
    // The lock is still held here, so lines enter the queue in the order of their numbers.
    if (!line.is_null()) recorder.side_files.offer({state->session->file(file), std::move(line)}, stream);
}

}

RecordingRuntime::RecordingRuntime(const bridge::ServiceContext& context, live_client::LiveClientPoll& game,
                                   sidecar::SidecarManager* sidecar)
    : recorder_(std::make_unique<Recorder>(context, game, sidecar)) {
    // The settings get a plain pointer, so it has to be taken back before the recorder is gone.
    settings::set_identity_change_guard(recorder_.get());
}

// The body of a destructor runs before the members are destroyed, so the guard is withdrawn while
// the recorder still exists.
RecordingRuntime::~RecordingRuntime() { settings::set_identity_change_guard(nullptr); }

void RecordingRuntime::start() {
    // Started ahead of the tasks that record, so that there is somebody to write what they offer.
    recorder_->tasks.start("recording side files", [this](Scope& scope) { recorder_->side_files.run(scope); });
    if (recorder_->sidecar) start_minimap_recording(*recorder_, recorder_->sidecar->core());
    // The folders are looked after within the task, so start doesn't wait for the disk. The last
    // completed recording is set before the first beat.
    recorder_->tasks.start("recording", [this](Scope& scope) {
        look_after_recording_directories();
        if (const auto root = recording_raw_root())
            recorder_->state.lock()->last_completed = last_completed_recording(*root);
        run_recorder(*recorder_, scope);
    });
}

// A task of its own waits for the lock, since a beat that is under way may hold the caller up.
void RecordingRuntime::apply_smooth_mode() {
    recorder_->tasks.start("recording: smooth mode", [this](Scope&) {
        const std::unique_lock tick(recorder_->tick);
        // Looked at under the lock, because the mode may have changed or the recording ended since
        // the task was started. Only a recording with video is ended.
        if (recorder_->active_mode() != CollectionMode::video_and_telemetry || !recorder_->smooth_mode_applies())
            return;
        if (auto ended = finalize_session(*recorder_, "smooth_mode"); !ended)
            note_tick_failure(*recorder_, ended.error());
        emit_recording_state(*recorder_);
    });
}

bool RecordingRuntime::record_live_reminder_delivery(std::string_view game_key, const Json& reminder) {
    const auto key = live_moment_key(reminder);
    // Without a key there are no moments to add to, and the answer is false. A game key that isn't
    // a number is looked up as game 0.
    const auto moments = key ? live_moments_of_game(*recorder_, parse_i64(game_key).value_or(0)) : SharedLiveMoments();
    return moments && moments->lock()->add(*key, reminder, monotonic_ms(recorder_->clock()));
}

void RecordingRuntime::record_live_reminder_moment(std::int64_t game_id, const Json& notice, const Json& rule) {
    const auto key = live_moment_key(notice);
    // The rule is kept only if the notice names it and it isn't meant for this session alone. A
    // missing sessionOnly counts as no.
    if (!key || notice["ruleId"] != rule["id"] || rule["sessionOnly"].as_bool() == true) return;
    if (const auto moments = live_moments_of_game(*recorder_, game_id)) moments->lock()->keep_rule(*key, rule);
}

void RecordingRuntime::append_runtime_decision_event(Json event) {
    offer(*recorder_, session_files::decision_events, decision_events,
          [&](const RecordingSession& session, auto now_ms) {
              return decision_event_line(session, std::move(event), now_ms);
          });
}

void RecordingRuntime::record_coach_note(Json note) {
    offer(*recorder_, session_files::coach_notes, coach_notes, [&](const RecordingSession& session, auto now_ms) {
        return coach_note_line(session, std::move(note), now_ms);
    });
}

void RecordingRuntime::record_review_reminder_start(std::int64_t game_id, Json record) {
    offer(*recorder_, session_files::reminder_starts, reminder_starts,
          [&](const RecordingSession& session, auto now_ms) {
              // The match is compared under the lock of the state. For another match the null
              // makes offer drop the record.
              return session.identity.game_id == game_id ? reminder_start_line(session, std::move(record), now_ms)
                                                         : Json();
          });
}

Json RecordingRuntime::state_payload() const { return recording_state_payload(*recorder_); }
// Works on a copy, so the state isn't locked while the payload is made.
Json RecordingRuntime::known_state() const { return recording_state_payload(recorder_->state.copy(), {}); }

Result<> RecordingRuntime::shut_down(const Scope& scope, std::string_view reason) {
    // Set before the wait for the lock: the loop of run_recorder then ends after its beat, and
    // offer turns new records away.
    recorder_->ending = true;
    // Capped at an hour, because waiting adds the duration to the present time, and a scope
    // without an end could make that overflow.
    const std::unique_lock tick(recorder_->tick, std::min<Duration>(scope.remaining(), 1h));
    if (!tick.owns_lock()) return fail(std::string(timed_out));
    // The recording's last documents say which of its files there are, so those are completed first.
    const Result<> completed = recorder_->side_files.finish(scope.within(3s));
    // A failure to complete the side files doesn't keep the session from being finalized.
    const Result<> ended = recorder_->has_session() ? finalize_session(*recorder_, reason) : Result<>();
    emit_recording_state(*recorder_);
    static_cast<void>(recorder_->context.settings.write_late());
    // Reported only now that all the rest is done. When both steps failed, this error is the one
    // the caller gets.
    TRY(completed);
    return ended;
}

Json run_recording_retention(const Json& options) { return run_storage_maintenance(options, ""); }

}
