/*
 * Ends the running session: takes it from the recorder, stops its video, writes its last documents
 * and starts what follows a match. The video is settled first, because the diagnostic and the
 * documents are built from its final state. A match may be recorded in several parts, which are
 * gathered in the recorder until the match ends and are then followed up together. If a document
 * can't be written, the follow-up is left out and a repair is made due instead.
 */
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/lookup/source_index.hpp"
#include "services/recording/moments/moments_job.hpp"
#include "services/recording/session/collection.hpp"
#include "services/recording/session/notices.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/recording/storage/maintenance.hpp"
#include "services/recording/video/video_publication.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
constexpr std::string_view match_ended = "phase-exit";

// The shared state and the active session are cleared under the same lock. What others see next is
// "idle" if any collecting is still allowed, else "disabled".
std::optional<RecordingSession> take_session(Recorder& recorder) {
    if (!recorder.active) return {};
    const auto state = recorder.state.lock();
    state->session.reset();
    state->status = state->video_allowed || state->telemetry_allowed ? "idle" : "disabled";
    state->updated_at_ms = recorder.now_ms();
    return std::exchange(recorder.active, std::nullopt);
}

void end_video(Recorder& recorder, RecordingSession& session, std::string_view reason) {
    std::optional<PlaybackVideoState> ended;
    // Returns nothing when there was no capture for this session. The video is then marked as not
    // started, unless its status is already final and has a reason of its own.
    if (!session.telemetry_only()) ended = recorder.video.stop(session.id);
    if (ended)
        session.video = std::move(*ended);
    else if (!is_video_status_terminal(session.video.status))
        set_video_unavailable(session.video, capture_not_started, recorder.now_ms());
    // Only for a match that ended without the player having left it.
    if (reason == match_ended && !session.game_left) settle_after_exit(session.video);
    if (reason == "smooth_mode" && !session.telemetry_only() && playback_video_ready(session.video))
        session.video.reason = video_end::cut_off;
}

Result<> write_last_documents(Recorder& recorder, const RecordingSession& session, std::string_view reason) {
    const GamePhase phase = recorder.phase();
    DocumentMoment moment{"finished", phase, reason, recorder.now_ms()};
    static_cast<void>(recorder.documents.finish());  // the last ones tell the same
    std::vector<std::string> failures;
    // Notes a failure and goes on, so that one document which can't be written doesn't keep the
    // manifest from being tried. The failures end up in one message, joined by "; ".
    const auto note = [&](const Result<>& written, std::string_view message, std::string_view name) {
        if (written) return;
        log::warn(target, message, {{"error", written.error().text()}, {"session_id", session.id}});
        failures.push_back(fmt::format("{}:{}", name, written.error().text()));
    };
    note(write_scene_index(session, moment), "recording: final scene index write failed", "scene_index");
    // Its manifest decides whether the recording counts as interrupted, and so whether its scenes are seen to later.
    if (!failures.empty()) moment.status = "recording";
    note(write_session_manifest(session, moment), "recording: final manifest write failed", "manifest");
    // The source index is updated only when both documents are written, so it doesn't list a
    // recording as finished that its manifest calls otherwise.
    if (failures.empty())
        note(update_recording_source_index(session, reason, moment.now_ms),
             "recording: final source index write failed", "source_index");
    if (failures.empty()) return {};
    return fail(fmt::format("recording finalize persistence failed: {}", join(failures, "; ")));
}

// What comes after a match, for each of its parts
void follow_up(Recorder& recorder, std::span<const RecordingSession> parts) {
    // There must be at least one part. The last one tells which game has ended.
    const std::optional<std::int64_t> game_id = parts.back().identity.game_id;
    for (const RecordingSession& part : parts) {
        // Parts of another game may have been gathered earlier; they are passed over.
        if (part.identity.game_id != game_id) continue;
        if (game_id)
            recorder.official.schedule_official_archive_fetch(
                part.folder, {*game_id, part.identity.account, part.identity.user_scope});
        // The official archive was asked for without regard to the video, but moments and the
        // notice need one that can be played.
        if (!playback_video_ready(part.video)) continue;
        start_moments_job(recorder, part);
        raise_notice(recorder, settings::RecordingNotice::first_recording);
    }
}

void maintain_storage_after(Recorder& recorder, const std::string& session_id) {
    const settings::Settings& settings = recorder.context.settings;
    // The user must be signed in, recording or telemetry must be on, and automatic clean-up must
    // be enabled.
    if (!recorder.signed_in() || !(recording_enabled(settings) || telemetry_collection_allowed(settings)) ||
        !auto_cleanup_enabled()) {
        log::debug(target, "recording: automatic post-session storage maintenance skipped by runtime gate",
                   {{"session_id", session_id}});
        return;
    }
    start_storage_maintenance(recorder, "recording: automatic post-session storage maintenance finished");
}

}

void start_storage_maintenance(Recorder& recorder, std::string_view finished) {
    // The newest session's id is copied for the task, which spares that recording. The text in
    // finished is only a view, so it must outlive the task, as a literal does.
    recorder.tasks.start("recording clean-up", [spared = recorder.newest_session, finished](Scope& scope) {
        const Json done = run_storage_maintenance(automatic_maintenance_options(), spared, scope);
        log::info(target, finished,
                  {{"session_id", spared},
                   {"removed_bytes", done["removedBytes"].as_u64().value_or(0)},
                   {"remaining_bytes", done["remainingBytes"].as_u64().value_or(0)},
                   {"quota_satisfied", done["quotaSatisfied"].as_bool() == true}});
    });
}

Result<> finalize_session(Recorder& recorder, std::string_view reason) {
    // Done before looking for a session, so the tracking is cleared even when there is none to
    // end.
    if (recorder.sidecar) recorder.sidecar->set_minimap_track_game({});
    std::optional<RecordingSession> session = take_session(recorder);
    if (!session) return {};
    // From now on it can be found, or finished by its own files when something fails here.
    const std::unique_ptr<OpenRecording> open = std::move(recorder.open);

    end_video(recorder, *session, reason);
    Json account = build_completed_recording_diagnostic(*session, reason, recorder.now_ms());
    // The diagnostic is built before the lock is taken, so readers wait only for the move.
    recorder.state.lock()->last_completed = std::move(account);
    if (auto written = write_last_documents(recorder, *session, reason); !written) {
        // Time 0 has always passed, so the repair needn't wait for its usual turn. The part isn't
        // gathered with the others in this case.
        recorder.next_repair_at_ms = 0;
        return written;
    }

    if (reason == match_ended) tell_if_recorder_failed(recorder, *session);
    // Copied now, as the session may be moved away on the next line.
    const std::string id = session->id;
    // Two ends with film_goes_on and then the end of the match give three parts, which are
    // followed up together. A session ended for another reason isn't added, and parts gathered
    // before it stay where they are.
    if (reason == match_ended || reason == film_goes_on) recorder.earlier_parts.push_back(*std::move(session));
    if (reason == film_goes_on) return {};  // all else can wait for the end of the match
    // The exchange leaves the list empty, so the next match starts without these parts.
    if (reason == match_ended) follow_up(recorder, std::exchange(recorder.earlier_parts, {}));
    maintain_storage_after(recorder, id);
    return {};
}

}
