/*
 * Builds the JSON documents that describe a recording: the session manifest, the video record, the
 * entry for the index of all recordings and a short diagnostic. Each builder reads a
 * RecordingSession and leaves it unchanged; what is on disk comes in through
 * summarize_session_assets and a few direct file checks. RunningDocuments writes the scene index
 * and then the manifest on a background task while the recording goes on, one writing at a time,
 * and hands an error to a later call. Call its finish before writing the same documents from
 * elsewhere, so that two writers don't meet on one file.
 */
#include "services/recording/documents/session_documents.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/session_assets.hpp"
#include "services/recording/files/safe_files.hpp"

namespace tarnivel::recording {

namespace {

std::string_view mode_name(const RecordingSession& session) {
    return session.telemetry_only() ? "telemetry_only" : "recording";
}

// Used by both the video record and the diagnostic. normalize_completed_recording_diagnostic reads
// these same keys back, so a key renamed here has to be renamed there as well.
Json health_record(const FrameHealth& health) {
    return Json::object({{"firstInvalidAtUnixMs", health.first_invalid_at_ms},
                         {"lastInvalidAtUnixMs", health.last_invalid_at_ms},
                         {"lastRecoveredAtUnixMs", health.last_recovered_at_ms},
                         {"invalidFrameCount", health.invalid_frames},
                         {"interruptionCount", health.interruptions},
                         {"invalidWidth", health.invalid_width},
                         {"invalidHeight", health.invalid_height},
                         {"interrupted", health.interrupted}});
}

// Gaps lie between neighbouring intervals: three intervals have two gaps, one has none. The empty
// case is caught first because size() - 1 is unsigned and would wrap round to a huge number.
std::size_t gaps(const PlaybackVideoState& video) { return video.coverage.empty() ? 0 : video.coverage.size() - 1; }

// What this kind of session can offer, not what it has produced: the values depend on the mode
// alone. A telemetry-only session turns off the three video entries; videoForAi stays false in
// either mode.
Json capabilities(const RecordingSession& session) {
    const bool video = !session.telemetry_only();
    return Json::object({{"coachNotes", true},
                         {"liveClientTelemetry", true},
                         {"playbackVideo", video},
                         {"representativeFrames", video},
                         {"runtimeDecisionEvents", true},
                         {"sceneIndex", true},
                         {"video", video},
                         {"videoForAi", false}});
}

// Keeps "no error" apart from an error: an absent one stays absent and isn't passed through
// error_code_from_message as if it were an empty text.
std::optional<std::string> code_of(const std::optional<std::string>& error) {
    return error ? std::optional(error_code_from_message(*error)) : std::nullopt;
}

}

// path is null until the video is ready, while planned_path names the place in either case, so a
// reader that wants to open the file has to go by path. exists and ready carry the same value, and
// source repeats capture_backend.
Json playback_video_record(const RecordingSession& session) {
    const PlaybackVideoState& video = session.video;
    const bool ready = playback_video_ready(video);
    const std::string planned = recording_stored_path(session.folder, video.path);
    Json coverage = Json::array(), pauses = Json::array();
    // Times of the game and of the media are kept side by side for each interval, so a moment in
    // the game can be found in the video even when parts of the game weren't captured.
    for (const CoverageInterval& part : video.coverage)
        coverage.push(Json::object({{"start_game_time", part.start_game_time},
                                    {"end_game_time", part.end_game_time},
                                    {"start_media_time", part.start_media_time},
                                    {"end_media_time", part.end_media_time}}));
    for (const IdentityPause& pause : video.identity_pauses)
        pauses.push(Json::object(
            {{"start_unix_ms", pause.start_unix_ms}, {"end_unix_ms", pause.end_unix_ms}, {"resumed", pause.resumed}}));
    return Json::object({{"schema_version", "tarnivel_playback_video_v1"},
                         {"status", video.status},
                         {"reason", video.reason},
                         {"ready", ready},
                         {"exists", ready},
                         {"path", ready ? Json(planned) : Json()},
                         {"planned_path", planned},
                         {"mime_type", "video/mp4"},
                         {"codec", "h264"},
                         {"fps", video.fps},
                         {"quality", video.quality},
                         {"bitrate_bps", video.bitrate_bps},
                         {"width", video.width},
                         {"height", video.height},
                         {"capture_backend", video.capture_backend},
                         {"source", video.capture_backend},
                         {"fallback_reason", video.fallback_reason},
                         {"failure_reason", video.failure_reason},
                         {"encoder_profile", video.encoder_profile},
                         {"frame_count", video.frame_count},
                         {"dropped_frames", video.dropped_frames},
                         {"started_at_unix_ms", video.started_at_ms},
                         {"finished_at_unix_ms", video.finished_at_ms},
                         {"start_game_time", video.start_game_time},
                         {"end_game_time", video.end_game_time},
                         {"coverage_intervals", std::move(coverage)},
                         {"coverage_gap_count", gaps(video)},
                         {"identity_pause_intervals", std::move(pauses)},
                         {"capture_diagnostic", health_record(video.health)},
                         {"purpose", "user_playback_only"},
                         {"ai_eligible", false},
                         {"audio", video.audio},
                         {"audio_backend", video.audio_backend},
                         {"audio_warning", video.audio_warning},
                         {"fragmented", video.fragmented}});
}

// Writes a full new manifest from the session as it is now, whether the recording is running or
// finished. The asset checks run first, so the manifest tells of the files found at that moment. A
// failed write comes back as the result.
Result<> write_session_manifest(const RecordingSession& session, const DocumentMoment& moment) {
    const SessionAssets assets = summarize_session_assets(session, moment.status, moment.now_ms);
    // Whole means finished because the game phase ended. An empty stop_reason equals no text, so a
    // manifest written while the recording runs says truncated: true, and so does one finished for
    // another reason.
    const bool is_whole = moment.status == "finished" && moment.stop_reason == "phase-exit";
    // status and lifecycleStatus differ only for telemetry-only sessions: one that has finished
    // says "telemetry_only" in the first and "finished" in the second. A reader that wants to know
    // whether such a session has ended must use lifecycleStatus.
    const Json manifest = Json::object(
        {{"schemaVersion", "tarnivel_recording_session_v1"},
         {"runtime", "tarnivel-app"},
         {"sessionId", session.id},
         {"sessionMode", mode_name(session)},
         {"status", session.telemetry_only() ? std::string_view("telemetry_only") : moment.status},
         {"lifecycleStatus", moment.status},
         {"phase", game_phase_label(moment.phase)},
         {"stopReason", moment.stop_reason},
         {"truncated", !is_whole},
         {"accountKey", session.identity.account},
         {"userScopeKey", session.identity.user_scope},
         {"gameId", session.identity.game_id},
         {"queueId", session.queue_id},
         {"startedAtUnixMs", session.started_at_ms},
         {"updatedAtUnixMs", moment.now_ms},
         {"assetContractVersion", asset_contract},
         {"assets", assets.manifest},
         {"paths", assets.paths},
         {"plannedPaths", assets.planned_paths},
         {"capabilities", capabilities(session)},
         {"sampleCount", session.sample_count},
         {"sampleIntegrityScope", "scheduled_live_client_samples_v1"},
         {"droppedRows", session.integrity.dropped_rows},
         {"skippedSlots", session.integrity.skipped_slots},
         {"droppedAfterLastInGameSample", session.integrity.dropped_after_last},
         {"lastSampleAtUnixMs", session.last_sample_at_ms},
         {"runtimeDecisionEventCount", session.decision_event_count()},
         {"frameCount", session.scenes.frame_count},
         {"lastFrameAtUnixMs", session.scenes.last_capture_at_ms},
         {"sceneCount", session.scenes.scenes.size()},
         {"lastError", session.last_error},
         {"lastSceneCaptureError", session.scenes.last_error},
         {"playbackVideo", playback_video_record(session)},
         {"replayArchive", Json::object({{"schemaVersion", "recording_replay_archive_v1"},
                                         {"context", session_files::replay_context},
                                         {"contextReady", session.replay_archive_ready},
                                         {"dataSnapshots", session_files::replay_catalogs},
                                         {"officialEvidence", session_files::official_evidence}})},
         {"researchVisualClock", visual_clock_record(session.video.clock)},
         {"researchVisualIntegrity",
          Json::object({{"schema_version", "recording_visual_integrity_v1"}, {"file_sha256", session.video.sha256}})}});
    return write_recording_json(session.file(session_files::manifest), manifest);
}

// Starts a writing in the background and returns the outcome of the one before, so an error shows
// up at a later call and not at the one that caused it.
Result<> RunningDocuments::write(const RecordingSession& session, GamePhase phase, std::uint64_t now_ms) {
    // A writing still under way makes this call do nothing and report success. Its own result
    // isn't lost: it stays in last_ for the next call that gets through, or for finish.
    if (task_.running()) return {};
    // Collects the old result before the new task can overwrite it. The join has next to nothing
    // to wait for, since the task was just seen not to be running.
    Result<> last = finish();
    // The session is captured by value, so the task works on its own copy while the caller goes on
    // changing the original. phase and now_ms are copied too, which gives both documents the same
    // moment.
    task_ = tasks_.start("recording documents", [this, session, phase, now_ms](const Scope&) {
        // status keeps its default "recording" and stop_reason stays empty: only a running
        // recording is written this way.
        const DocumentMoment moment{.phase = phase, .now_ms = now_ms};
        // The index goes first because the manifest checks whether the sceneIndex file is there.
        // If the index fails, the manifest isn't written, and that first error is the one kept.
        Result<> written = write_scene_index(session, moment);
        if (written) written = write_session_manifest(session, moment);
        *last_.lock() = std::move(written);
    });
    return last;
}

// Waits for a writing under way, so it can block for as long as the disk takes. Afterwards no task
// of this object is writing until write is called again.
Result<> RunningDocuments::finish() {
    task_.join();
    // The join has to come first, or the result of the running task would be missed. The exchange
    // puts a success back in its place, so an error is reported once and a second finish returns
    // success.
    return std::exchange(*last_.lock(), {});
}

// Reasons and errors pass through error_code_from_message and aren't stored as they came; of the
// fallback reason only its presence is kept. A key added here is lost when the record is read
// back, unless normalize_completed_recording_diagnostic lists it too.
Json build_completed_recording_diagnostic(const RecordingSession& session, std::string_view stop_reason,
                                          std::uint64_t now_ms) {
    const PlaybackVideoState& video = session.video;
    return Json::object({{"schemaVersion", "tarnivel_completed_recording_diagnostic_v1"},
                         {"finishedAtUnixMs", now_ms},
                         {"stopReason", error_code_from_message(stop_reason)},
                         {"sampleCount", session.sample_count},
                         {"runtimeDecisionEventCount", session.decision_event_count()},
                         {"sceneFrameCount", session.scenes.frame_count},
                         {"sceneCount", session.scenes.scenes.size()},
                         {"sceneCaptureStatus", session.scenes.status},
                         {"sceneCaptureReason", error_code_from_message(session.scenes.reason)},
                         {"lastError", code_of(session.last_error)},
                         {"lastSceneCaptureError", code_of(session.scenes.last_error)},
                         {"videoStatus", video.status},
                         {"videoReason", error_code_from_message(video.reason)},
                         {"videoReady", playback_video_ready(video)},
                         {"videoCaptureDiagnostic", health_record(video.health)},
                         {"videoFrameCount", video.frame_count},
                         {"videoWidth", video.width},
                         {"videoHeight", video.height},
                         {"videoFps", video.fps},
                         {"videoCaptureBackend", video.capture_backend},
                         {"videoCaptureFallback", video.fallback_reason.has_value()},
                         {"videoCoverageIntervalCount", video.coverage.size()},
                         {"videoCoverageGapCount", gaps(video)}});
}

// Builds a new record from known keys instead of cleaning the stored one, so unknown keys fall
// away and a wrongly typed value can't get through. The result has the same keys as a freshly
// built diagnostic.
Json normalize_completed_recording_diagnostic(const Json& stored) {
    constexpr std::string_view schema = "tarnivel_completed_recording_diagnostic_v1";
    // The schema text must match the one build_completed_recording_diagnostic writes, letter for
    // letter. Anything else, such as a record without a version, yields null.
    if (stored["schemaVersion"].as_text() != schema) return {};
    Json record = Json::object({{"schemaVersion", schema}});
    const auto code = [&](const char* key) { return Json(error_code_from_message(text_of(stored[key]))); };
    // Times and video measures get no default, so an unknown width doesn't turn into a width of 0.
    for (const char* key : {"finishedAtUnixMs", "videoWidth", "videoHeight", "videoFps"})
        record.set(key, stored[key].as_u64());
    // Counts do get a default: a missing or unreadable sampleCount becomes 0.
    for (const char* key : {"sampleCount", "sceneFrameCount", "sceneCount", "videoFrameCount",
                            "videoCoverageIntervalCount", "videoCoverageGapCount"})
        record.set(key, stored[key].as_u64().value_or(0));
    // The statuses and the backend are written raw by the builder but pass through the code
    // conversion here, like the reasons, since stored text may hold anything.
    for (const char* key : {"stopReason", "sceneCaptureStatus", "sceneCaptureReason", "videoStatus", "videoReason",
                            "videoCaptureBackend"})
        record.set(key, code(key));
    // Only a text is turned into a code. Without this check a recording that had no error would be
    // given one made from an empty text.
    for (const char* key : {"lastError", "lastSceneCaptureError"})
        record.set(key, stored[key].is_text() ? code(key) : Json());
    for (const char* key : {"videoReady", "videoCaptureFallback"})
        record.set(key, stored[key].as_bool().value_or(false));
    // The known fields are gathered first, and the result is used only if the stored value was an
    // object; otherwise the diagnostic stays null instead of becoming an object full of defaults.
    const Json& health = stored["videoCaptureDiagnostic"];
    Json known = Json::object({{"interrupted", health["interrupted"].as_bool().value_or(false)}});
    for (const char* key : {"firstInvalidAtUnixMs", "lastInvalidAtUnixMs", "lastRecoveredAtUnixMs", "invalidFrameCount",
                            "interruptionCount", "invalidWidth", "invalidHeight"})
        known.set(key, health[key].as_u64());
    record.set("videoCaptureDiagnostic", health.is_object() ? std::move(known) : Json());
    return record;
}

// Call this after the manifest and the scene index have been written: manifestPath and
// sceneIndexReady depend on those files being on disk, and are null and false if they aren't there
// yet. "finished" is also what the video gets as its reason if it has none of its own.
Json source_index_entry(const RecordingSession& session, std::string_view stop_reason, std::uint64_t now_ms) {
    const SessionAssets assets = summarize_session_assets(session, "finished", now_ms);
    const auto manifest = session.file(session_files::manifest), index = session.file(session_files::scene_index);
    // One scene with a usable frame file is enough, and the search stops there. A frame that is
    // listed but whose file can't be used doesn't count.
    const bool has_frames = std::ranges::any_of(session.scenes.scenes, [](const SceneRecord& scene) {
        return scene.frame && is_usable_file(scene.frame->file);
    });
    std::error_code unreadable;
    // With the error code a failed look-up gives false instead of an exception. This asks for the
    // mode and for mere presence, whereas sceneIndexPath below needs a usable file, so the two can
    // disagree.
    const bool has_index = !session.telemetry_only() && std::filesystem::exists(index, unreadable);
    Json entry = Json::object({{"sessionId", session.id},
                               {"sessionMode", mode_name(session)},
                               {"status", "finished"},
                               {"stopReason", stop_reason},
                               {"accountKey", session.identity.account},
                               {"userScopeKey", session.identity.user_scope},
                               {"gameId", session.identity.game_id},
                               {"startedAtUnixMs", session.started_at_ms},
                               {"finishedAtUnixMs", now_ms},
                               {"assetContractVersion", asset_contract},
                               {"assets", assets.manifest},
                               {"plannedPaths", assets.planned_paths},
                               {"manifestPath", is_usable_file(manifest) ? Json(manifest.string()) : Json()},
                               {"sceneIndexReady", has_index},
                               {"representativeFramesReady", has_frames},
                               {"sampleCount", session.sample_count},
                               {"frameCount", session.scenes.frame_count},
                               {"sceneCount", session.scenes.scenes.size()},
                               {"runtimeDecisionEventCount", session.decision_event_count()},
                               {"videoReady", playback_video_ready(session.video)},
                               {"videoStartGameTimeSeconds", session.video.start_game_time},
                               {"videoEndGameTimeSeconds", session.video.end_game_time},
                               {"videoPurpose", "user_playback_only"},
                               {"videoAiEligible", false},
                               {"diagnostics", build_completed_recording_diagnostic(session, stop_reason, now_ms)}});
    // Copies the paths under the entry's own key names. An asset that isn't usable has a null
    // path, and the null is copied as it is.
    for (const auto& [key, asset] : std::initializer_list<std::pair<const char*, const char*>>{
             {"liveClientSamplesPath", "liveClientSamples"},
             {"coachNotesPath", "coachNotes"},
             {"runtimeDecisionEventsPath", "runtimeDecisionEvents"},
             {"sceneIndexPath", "sceneIndex"},
             {"videoPath", "playbackVideo"}})
        entry.set(key, assets.paths[asset]);
    // Has to run after the loop above, since each flag is read from a path set there: a null
    // coachNotesPath gives coachNotesReady false. as_const picks the const look-up, which can't
    // change the entry while it is being read.
    for (const auto& [key, path] : std::initializer_list<std::pair<const char*, const char*>>{
             {"liveClientTelemetryReady", "liveClientSamplesPath"},
             {"coachNotesReady", "coachNotesPath"},
             {"runtimeDecisionEventsReady", "runtimeDecisionEventsPath"}})
        entry.set(key, !std::as_const(entry)[path].is_null());
    return entry;
}

}
