/*
 * Takes one sample of the running match: it checks that snapshot, account and recording belong
 * together, lets the video follow, and builds and appends the sample. run() leads through these
 * steps in order, and commit() moves the finished copy into the active session once the append has
 * succeeded. Video and scene frames are changed in the session directly, before that copy is made.
 * The identity is checked at the start, after the scene frame and just before the append, since
 * the steps between take time. Life observations between two samples go a shorter way with
 * identity checks of their own.
 */
#include "base/core/log.hpp"
#include "base/game/live_snapshot.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/runtime_evidence.hpp"
#include "services/recording/documents/log_limiter.hpp"
#include "services/recording/documents/scene_events.hpp"
#include "services/recording/replay/replay_context.hpp"
#include "services/recording/session/collection.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/recording/session/sample_cadence.hpp"
#include "services/recording/storage/storage_report.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/sidecar/sidecar_manager.hpp"

// One sample of the running match. It is worked out on a copy of the recording, which takes the recording's place once
// the sample is written: a pass that ends early leaves nothing behind but what has become of the video.
namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
constexpr std::uint64_t longest_gap_ms = 10'000;

// A clock that has stepped back gives 0 and not a huge unsigned number: since(400, 500) is 100,
// since(500, 400) is 0.
std::uint64_t since(std::uint64_t then, std::uint64_t now) { return now > then ? now - then : 0; }

class SessionPass {
public:
    // Dereferences recorder.active, so the caller must have made sure that there is one.
    SessionPass(Recorder& recorder, const Scope& scope, live_client::SharedSnapshot snapshot)
        : recorder_(recorder), scope_(scope), session_(*recorder.active), snapshot_(std::move(snapshot)) {}

    Result<> run();
    bool wrote_sample() const { return wrote_sample_; }

private:
    const Json& document() const { return snapshot_->document; }
    bool belongs_to_session() const;  // with the identity held
    std::optional<std::string_view> gate() const;
    void note_phase_conflict();
    bool follow_video();  // false: the identity has changed meanwhile
    void find_scenes();
    std::string_view begin_segment();
    SampleEvidence gather_evidence() const;
    Result<> write_sample();
    void commit();

    Recorder& recorder_;
    const Scope& scope_;
    RecordingSession& session_;
    RecordingSession next_;  // with this sample
    live_client::SharedSnapshot snapshot_;
    std::uint64_t captured_at_ms_ = 0, join_skew_ms_ = 0;
    std::uint64_t new_scenes_ = 0;
    std::optional<double> game_time_;
    // Kept apart from next_ because the conflict is noted before next_ is filled. The initializer
    // reads session_, which therefore has to be declared above it.
    std::optional<std::uint64_t> phase_conflict_since_ms_ = session_.phase_conflict_since_ms;
    bool takes_scenes_ = false, wrote_sample_ = false;
};

Result<> SessionPass::run() {
    // The caller may hand over no snapshot; the game is then asked here. The fetch_failed mark on
    // the error is what after_pass() looks for to tell a silent game from other failures.
    if (!snapshot_) snapshot_ = TRY(in(fetch_failed, recorder_.game.fetch_live_client_snapshot(scope_.within(2s))));
    {
        // The block keeps the identity held just for the comparison and lets go of it before the
        // slow steps. Without a match the pass ends as a success that wrote nothing.
        const settings::IdentityChange none_meanwhile;
        if (!belongs_to_session()) return {};
    }
    if (const auto reason = gate()) return finalize_session(recorder_, *reason);

    const std::uint64_t now = recorder_.now_ms();
    // With video the sample bears the time at which the answer came in. With telemetry only it
    // bears the present, and the skew keeps the age of the answer: finished at 1000, now 1250,
    // gives 250.
    captured_at_ms_ = session_.telemetry_only() ? now : snapshot_->request_finished_at_ms;
    join_skew_ms_ = session_.telemetry_only() ? since(snapshot_->request_finished_at_ms, now) : 0;
    game_time_ = recording_snapshot_game_time(document());
    note_phase_conflict();
    if (!session_.telemetry_only() && !follow_video()) return {};
    if (recorder_.ending) return {};
    // Has to follow follow_video(), which may just have learned that the film was lost.
    if (can_film_on(recorder_, session_)) return finalize_session(recorder_, film_goes_on);
    // A snapshot without a map id is unequal too, so it also ends a telemetry-only recording.
    if (session_.telemetry_only() && snapshot_map_id(document()) != summoners_rift)
        return finalize_session(recorder_, "unsupported_telemetry_map");
    // Copied this late so that the copy includes what follow_video() has changed in video and
    // scenes.
    next_ = session_;
    next_.phase_conflict_since_ms = phase_conflict_since_ms_;
    if (takes_scenes_) find_scenes();
    return write_sample();
}

bool SessionPass::belongs_to_session() const {
    // The generation catches a snapshot from before a change of binding, even when the account
    // names agree again. Undecided isn't enough on either comparison.
    return snapshot_->identity.binding_generation == settings::account_binding_generation() &&
           recording_identity_check(session_.identity, identity_of_snapshot(snapshot_->identity)) ==
               IdentityMatch::matched &&
           recorder_.identity_of(session_) == IdentityMatch::matched;
}

// Why the recording ends here; nothing when it goes on.
std::optional<std::string_view> SessionPass::gate() const {
    const bool smooth = recorder_.smooth_mode_applies();
    // Comparing with the session's mode also covers collection being switched off, as an empty
    // optional equals no mode.
    if (recorder_.signed_in() && collection_mode(recorder_.context.settings, smooth) == session_.mode) return {};
    return smooth ? "smooth_mode" : "collection_gate_changed";
}

void SessionPass::note_phase_conflict() {
    const GamePhase raw = bridge::current_raw_gameflow_phase(recorder_.context.bridge);
    if (!game_clock_conflict(raw, session_.last_game_time, game_time_)) return;
    const std::uint64_t now = recorder_.now_ms();
    // The first conflict sets the time and later ones leave it, so that note_phase_recovery() can
    // report how long the whole conflict lasted.
    if (!phase_conflict_since_ms_) phase_conflict_since_ms_ = now;
    if (const auto held_back = admit_recording_diagnostic_log("gameflow_phase_conflict", now))
        log::warn(target, "recording: game clock advances while gameflow is outside the match",
                  {{"event", "gameflow_phase_conflict"},
                   {"raw_phase", game_phase_label(raw)},
                   {"effective_phase", game_phase_label(recorder_.phase())},
                   {"game_time_seconds", game_time_},
                   {"suppressed_since_last", *held_back}});
}

bool SessionPass::follow_video() {
    const auto video = recorder_.video.running();
    // The start and finish of the request enclose the moment at which this game time was true,
    // which is why both are handed over.
    if (video && game_time_)
        video->observe_game_time(*game_time_, snapshot_->request_started_monotonic_ms,
                                 snapshot_->request_finished_monotonic_ms);
    control_session_video(recorder_, scope_, session_, *snapshot_);

    const auto free_bytes = recorder_.free_space.read(session_.folder).figure();
    // Too little space costs the scene frame alone: the function still returns true and the sample
    // is written.
    takes_scenes_ = disk_space_allows_scene_snapshot(session_.video, free_bytes);
    if (!takes_scenes_) return true;
    SceneState before = session_.scenes;
    capture_scene_frame(recorder_, session_, document(), captured_at_ms_);
    // Capturing the frame took time, so the identity is compared once more before the frame may
    // stay.
    const settings::IdentityChange none_meanwhile;
    if (belongs_to_session()) return true;
    // The picture may show somebody else's game.
    if (session_.scenes.frame_count != before.frame_count) {
        // A changed count means that the last entry of the ring is the new frame. Without that
        // test an older, rightful picture would be deleted.
        std::error_code ignored;
        std::filesystem::remove(session_.scenes.ring.back().file, ignored);
    }
    session_.scenes = std::move(before);
    return false;
}

void SessionPass::find_scenes() {
    // The whole ring is dated anew with the video clock as it stands now, not just the newest
    // frame. A frame without a monotonic time gets no game time.
    for (FrameRingEntry& frame : next_.scenes.ring)
        frame.game_time = frame.captured_monotonic_ms
                              ? game_time_at_monotonic(next_.video.clock, *frame.captured_monotonic_ms)
                              : std::nullopt;
    if (next_.scenes.enabled) new_scenes_ = record_scene_events(next_, document());
}

// What the sample continues: a segment is a stretch without a doubt about its time or its player.
std::string_view SessionPass::begin_segment() {
    // The first sample opens no further segment; the number and start that the session came with
    // stand.
    if (next_.sample_count == 0) return "session_start";
    std::string_view reason;
    // The first condition that holds names the reason. One second of backward drift is tolerated:
    // 300.5 after 301.0 goes on, 300.0 after 301.5 is a regression. A gap of exactly 10 seconds is
    // still continuous.
    if (next_.last_game_time && game_time_ && *next_.last_game_time - *game_time_ > 1)
        reason = "game_clock_regression";
    else if (snapshot_->identity.binding_generation != next_.last_binding_generation)
        reason = "identity_unverified_gap";
    else if (next_.last_sample_at_ms && since(*next_.last_sample_at_ms, captured_at_ms_) > longest_gap_ms)
        reason = "capture_gap";
    else
        return "continuous_sample";
    ++next_.segment;
    next_.segment_started_at_ms = captured_at_ms_;
    return reason;
}

SampleEvidence SessionPass::gather_evidence() const {
    SampleEvidence evidence;
    if (!settings::smooth_mode_enabled(recorder_.context.settings))
        evidence.runtime = bridge::fresh_runtime_evidence(recorder_.context.bridge);
    if (const auto* sidecar = recorder_.sidecar) {
        evidence.sidecar = sidecar->health_payload();
        evidence.lane_pressure = sidecar->lane_pressure();
        evidence.sidecar_models = sidecar->model_versions();
    }
    const SampleAnnotator annotate = recorder_.annotator.copy();
    if (annotate) annotate(evidence, *snapshot_);
    // Comes last because it is given the evidence gathered above.
    evidence.replay_context = build_replay_context_record(recorder_.context, next_.identity.game_id, evidence);
    return evidence;
}

Result<> SessionPass::write_sample() {
    // Must run before the sample is built: it may raise the segment number in next_, from which
    // the sample is made. The index is one ahead of sample_count, which rises in commit().
    const std::string_view reason = begin_segment();
    const SampleMoment moment{.snapshot = *snapshot_,
                              .captured_at_ms = captured_at_ms_,
                              .join_skew_ms = join_skew_ms_,
                              .index = next_.sample_count + 1,
                              .segment_reason = reason,
                              .scene_events_created = new_scenes_};
    Json sample = build_live_client_sample(next_, moment, gather_evidence());
    // Asked again because gathering the evidence may have outlasted the sign-in.
    if (!recorder_.signed_in()) return finalize_session(recorder_, "auth_required");
    {
        // The last look before the append. A sample refused here is no error; after_pass() counts
        // it as dropped if the recording goes on.
        const settings::IdentityChange none_meanwhile;
        if (recorder_.ending || !belongs_to_session() || recorder_.match_is_over()) return {};
    }
    // On failure next_ is thrown away with the pass, so the session keeps its count and the number
    // is used again.
    TRY(append_live_client_sample(next_, std::move(sample)));
    // From here on the sample is there, whatever else fails: the next one gets the next number.
    commit();
    // Writes session_, since next_ has been moved from by now.
    return recorder_.documents.write(session_, recorder_.phase(), recorder_.now_ms());
}

void SessionPass::commit() {
    // Stays true even if writing the documents fails afterwards, so the caller doesn't count an
    // appended sample as dropped.
    wrote_sample_ = true;
    next_.classic_map = is_classic_match(document());
    next_.sample_count += 1;
    next_.last_sample_at_ms = captured_at_ms_;
    next_.last_game_time = game_time_;
    next_.last_binding_generation = snapshot_->identity.binding_generation;
    next_.last_error.reset();
    next_.integrity.sample_written();
    // Looked up with each sample until an id is found, then kept.
    if (!next_.queue_id)
        next_.queue_id = snapshot_queue_id_for_game(bridge::current_gameflow_session(recorder_.context.bridge),
                                                    next_.identity.game_id);
    // Has to come before the move below, as it works on next_.
    if (const auto life = life_observation_from_snapshot(*snapshot_)) keep_life_sample(recorder_, next_, *life);

    // session_ refers to the recorder's active session, so this assignment is what makes the
    // sample count for everyone else.
    session_ = std::move(next_);
    const auto state = recorder_.state.lock();
    state->status = session_.telemetry_only() ? "telemetry_only" : "recording";
    state->last_error.reset();
    state->updated_at_ms = captured_at_ms_;
}

}

// The two parts of the outcome are independent: a sample can be written and the result still be an
// error, when the documents fail after the append.
PassOutcome run_session_pass(Recorder& recorder, const Scope& scope, live_client::SharedSnapshot snapshot) {
    if (!recorder.active) return {.result = fail("recording session missing during sample")};
    SessionPass pass(recorder, scope, std::move(snapshot));
    Result<> result = pass.run();
    return {pass.wrote_sample(), std::move(result)};
}

// A failed write is logged and goes no further, so it can't undo a sample already appended. The
// session is a parameter because commit() passes its copy, not the active one.
void keep_life_sample(const Recorder& recorder, RecordingSession& session, const LifeObservation& life) {
    if (const auto written = write_life_sample(session, life); !written)
        if (const auto held_back = admit_recording_diagnostic_log("minimap_life_write_failed", recorder.now_ms()))
            log::warn(target, "recording: life observation write failed",
                      {{"error", written.error().text()}, {"suppressed_since_last", *held_back}});
}

void record_life_observation(Recorder& recorder, const live_client::LiveClientSnapshot& snapshot,
                             const LifeObservation& life) {
    auto& session = recorder.active;
    if (!session || recorder.ending || !recorder.signed_in()) return;
    {
        const settings::IdentityChange none_meanwhile;
        // Stricter than a pass: the snapshot must also carry the generation stored in the session
        // itself.
        if (snapshot.identity.binding_generation != settings::account_binding_generation() ||
            snapshot.identity.binding_generation != session->binding_generation ||
            recording_identity_check(session->identity, identity_of_snapshot(snapshot.identity)) !=
                IdentityMatch::matched ||
            recorder.identity_of(*session) != IdentityMatch::matched)
            return;
    }
    // Over 10 seconds after the last sample the observation is left out, as the next sample would
    // then open a new segment. Before the first sample there is no such limit.
    if (session->last_sample_at_ms && since(*session->last_sample_at_ms, life.observed_at_ms) > longest_gap_ms) return;
    keep_life_sample(recorder, *session, life);
}

}
