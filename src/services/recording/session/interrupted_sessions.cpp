/*
 * Finishes recordings whose manifest still says "recording" although nobody has them open. A
 * background task walks the recording roots, publishes a video left in its partial file, rebuilds
 * the session from its documents and line files, and writes the scene index, source index and
 * manifest anew. A failed step leaves the recording marked as it was, so a later attempt starts
 * from the beginning; the steps must therefore stand being repeated. The recorder's
 * next_repair_at_ms controls when that attempt may come.
 */
#include <algorithm>
#include <fstream>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/session_assets.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/lookup/source_index.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/recording/storage/maintenance.hpp"
#include "services/recording/storage/stored_recordings.hpp"
#include "services/recording/video/video_publication.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
constexpr std::string_view interrupted = "interrupted";
constexpr std::uint64_t repair_pause_ms = 60'000;

// The last lines may have been written after the last manifest.
std::uint64_t count_lines(const fs::path& file) {
    // Counts line ends, so a last line that was cut off before its end isn't counted. A file that
    // can't be opened gives 0.
    std::ifstream content(file, std::ios::binary);
    return static_cast<std::uint64_t>(
        std::count(std::istreambuf_iterator<char>(content), std::istreambuf_iterator<char>(), '\n'));
}

PlaybackVideoState stored_video(const Json& record, const fs::path& folder) {
    // The path comes from the plan for this folder and not from the record; the stored status is
    // only a starting point that judge_video corrects.
    PlaybackVideoState video = planned_playback_video(folder, text_of(record["quality"]));
    video.status = text_of(record["status"]);
    video.reason = text_of(record["reason"]);
    video.capture_backend = text_of(record["capture_backend"]);
    video.frame_count = record["frame_count"].as_u64().value_or(0);
    video.start_game_time = record["start_game_time"].as_f64();
    video.end_game_time = record["end_game_time"].as_f64();
    return video;
}

std::vector<SceneRecord> stored_scenes(const Json& scene_index, const fs::path& folder) {
    std::vector<SceneRecord> scenes;
    for (const Json& stored : scene_index["scenes"].items()) {
        SceneRecord scene{.id = std::string(text_of(stored["scene_id"])), .kind = std::string(text_of(stored["type"]))};
        // A scene whose frame path can't be resolved within the recording is kept, just without a
        // frame.
        if (const auto frame = resolve_recording_path(folder, text_of(stored["representative_frame_path"])))
            scene.frame = SceneFrame{*frame, stored["representative_frame_t"].as_f64()};
        scenes.push_back(std::move(scene));
    }
    return scenes;
}

// As much of the recording as its documents need once more
RecordingSession stored_session(const fs::path& folder, const Json& manifest, const Json& scene_index) {
    RecordingSession session;
    session.id = folder.filename().string();
    session.folder = folder;
    session.identity = {std::string(text_of(manifest["userScopeKey"])), std::string(text_of(manifest["accountKey"])),
                        manifest["gameId"].as_i64()};
    // Anything but "telemetry_only", even a missing mode, counts as a recording with video.
    session.mode = manifest["sessionMode"].as_text() == "telemetry_only" ? CollectionMode::telemetry_only
                                                                         : CollectionMode::video_and_telemetry;
    session.started_at_ms = manifest["startedAtUnixMs"].as_u64().value_or(0);
    session.sample_count = count_lines(session.file(session_files::samples));
    session.decision_events->lock()->count = count_lines(session.file(session_files::decision_events));
    session.scenes.frame_count = manifest["frameCount"].as_u64().value_or(0);
    session.scenes.scenes = stored_scenes(scene_index, folder);
    session.video = stored_video(manifest["playbackVideo"], folder);
    return session;
}

class InterruptedSession {
public:
    InterruptedSession(const fs::path& folder, Json manifest, std::uint64_t now_ms)
        : now_ms_(now_ms),
          ended_at_ms_(manifest["updatedAtUnixMs"].as_u64().value_or(now_ms)),
          manifest_(std::move(manifest)),
          scene_index_(read_json(folder / session_files::scene_index).value_or(Json())),
          session_(stored_session(folder, manifest_, scene_index_)) {}

    // The manifest comes last: until then the recording counts as interrupted, and all this is done again.
    Result<> finish() {
        // Comes first because the scene index, the source index and the manifest all store the
        // video's state.
        judge_video();
        TRY(shorten_clock());
        // A missing or unreadable scene index is not made up; the other documents are finished
        // without it.
        if (scene_index_.is_object()) TRY(finish_scene_index());
        TRY(change_source_index(session_.folder.parent_path(), now_ms_, [&](Json& sessions) {
            sessions.set(session_.id, source_index_entry(session_, interrupted, ended_at_ms_));
        }));
        return finish_manifest();
    }

private:
    void judge_video();
    Result<> shorten_clock();
    Result<> finish_scene_index();
    Result<> finish_manifest();
    Json video_record(const Json& stored) const;

    const std::uint64_t now_ms_, ended_at_ms_;
    Json manifest_, scene_index_;
    RecordingSession session_;
};

void InterruptedSession::judge_video() {
    PlaybackVideoState& video = session_.video;
    // The file on disk outweighs the stored status: a usable one becomes "ready" even if the
    // record said otherwise.
    if (is_usable_file(video.path)) {
        if (video.status == "ready") return;  // only what came after it was cut off
        video.status = "ready";
        video.reason = video_end::cut_off;
        // A playable video never goes on record with 0 frames, which the last manifest may still
        // have said.
        video.frame_count = std::max<std::uint64_t>(video.frame_count, 1);
    } else if (!is_video_status_terminal(video.status)) {
        video.status = "unavailable";
        video.reason = interrupted;
    }
}

// The clock of the last manifest may go on after what was left of the video, and then nobody trusts it. Scenes are
// found by it, so it is stored before them.
Result<> InterruptedSession::shorten_clock() {
    const auto video = recorder::validate_playback_mp4(session_.video.path);
    const auto& stored = std::as_const(manifest_)["researchVisualClock"]["coverage_intervals"].items();
    // Without a valid video there is no duration to measure by, so the clock stays as it is.
    if (!video || stored.empty()) return {};
    // Intervals are kept or dropped whole, not shortened. With 95 seconds of video and intervals
    // ending at 60, 90 and 120, the last one goes. One without an end counts as ending at 0 and
    // stays.
    Json::Items kept;
    for (const Json& part : stored)
        if (part["media_end_sec"].as_f64().value_or(0) <= video->duration_seconds) kept.push_back(part);
    if (kept.size() == stored.size()) return {};
    // Replaces the very list that stored refers to, so the sizes have to be compared before this.
    manifest_.member("researchVisualClock").set("coverage_intervals", std::move(kept));
    // The manifest written here still says "recording", so if a later step fails the session is
    // found again.
    return write_recording_json(session_.file(session_files::manifest), manifest_);
}

// What else was known of the video still holds.
Json InterruptedSession::video_record(const Json& stored) const {
    // Starts from the present state and lays the stored members over it, except the six that
    // judging the video may have changed.
    Json record = playback_video_record(session_);
    for (const auto& [key, value] : stored.members())
        if (!one_of(key, {"exists", "frame_count", "path", "ready", "reason", "status"})) record.set(key, value);
    return record;
}

Result<> InterruptedSession::finish_scene_index() {
    const bool has_video = playback_video_ready(session_.video);
    scene_index_.set("playback_video", video_record(std::as_const(scene_index_)["playback_video"]));
    // Capture that was never enabled keeps its status, as there was nothing to stop.
    if (!session_.telemetry_only() && scene_index_["capture_enabled"].as_bool() == true)
        scene_index_.set("capture_status", "stopped");
    scene_index_.set("stop_reason", interrupted);
    scene_index_.set("updated_at_unix_ms", ended_at_ms_);
    for (Json& scene : scene_index_.member("scenes").items()) {
        scene.set("video_exists", has_video);
        // A scene points to its planned path only when the video is there; otherwise the path
        // becomes null.
        scene.set("video_path", has_video ? std::as_const(scene)["video_planned_path"] : Json());
    }
    const fs::path file = session_.file(session_files::scene_index);
    reconcile_scene_index_playback(scene_index_, file);  // takes back what the video doesn't show
    return write_recording_json(file, scene_index_);
}

Result<> InterruptedSession::finish_manifest() {
    // Summarized only now, after the video was judged and the other documents were written.
    SessionAssets assets = summarize_session_assets(session_, "finished", now_ms_);
    manifest_.set("assets", std::move(assets.manifest));
    manifest_.set("paths", std::move(assets.paths));
    manifest_.set("plannedPaths", std::move(assets.planned_paths));
    manifest_.set("lifecycleStatus", "finished");
    // A telemetry-only recording keeps the "status" it had; its end shows in "lifecycleStatus"
    // alone.
    if (!session_.telemetry_only()) manifest_.set("status", "finished");
    manifest_.set("playbackVideo", video_record(std::as_const(manifest_)["playbackVideo"]));
    // The digest is taken of the video as it now lies on the disk. Without a readable file the
    // integrity member stays untouched.
    if (const auto digest = file_sha256_hex(session_.video.path)) {
        manifest_.member("researchVisualIntegrity").set("schema_version", "recording_visual_integrity_v1");
        manifest_.member("researchVisualIntegrity").set("file_sha256", *digest);
    }
    manifest_.set("runtimeDecisionEventCount", session_.decision_event_count());
    manifest_.set("sampleCount", session_.sample_count);
    manifest_.set("stopReason", interrupted);
    manifest_.set("truncated", true);
    // Stays at the old end instead of the time of this repair, so finishing late doesn't make the
    // recording look longer.
    manifest_.set("updatedAtUnixMs", ended_at_ms_);
    return write_recording_json(session_.file(session_files::manifest), manifest_);
}

// Its old worker may still be writing; then nothing else is looked at, and the next attempt comes later.
Result<> publish_left_video(Recorder& recorder, const fs::path& folder) {
    const fs::path video = folder / session_files::scenes / playback_file_name, partial = partial_playback_path(video);
    // A finished video is never replaced by a partial one, and after a successful publication a
    // repeated attempt passes by here.
    if (is_usable_file(partial) && !is_usable_file(video))
        TRY(recorder.video_recorder->publish_interrupted(partial, video));
    return {};
}

Result<> finish_session(Recorder& recorder, const fs::path& root, const fs::path& folder, Json manifest) {
    // Read before anything in the folder changes, since keep_age needs the state from before. The
    // guard below runs on every way out after it, also when finish() fails halfway.
    StoredSession stored = read_stored_session(root, folder);
    TRY(publish_left_video(recorder, folder));
    const AtExit as_old_as_before([&] { keep_age(stored); });
    return InterruptedSession(folder, std::move(manifest), recorder.now_ms()).finish();
}

// Whether all that there was is finished now
bool finish_below(const Scope& scope, Recorder& recorder, const fs::path& root) {
    bool all = true;
    for (const fs::path& folder : list_recorder_session_dirs(root)) {
        // Being stopped counts as not finished, so that the rest is taken up at a later attempt.
        if (scope.stopping()) return false;
        // A recording that is open is still being made here; it is skipped and doesn't count as
        // left over.
        if (is_recording_open(folder)) continue;
        Json manifest = read_json(folder / session_files::manifest).value_or(Json());
        // A manifest that can't be read has no such status and is passed over, without asking for
        // another attempt.
        if (manifest["lifecycleStatus"].as_text() != "recording") continue;
        const auto finished = finish_session(recorder, root, folder, std::move(manifest));
        if (finished) continue;
        // One failure doesn't hold up the other folders; it only makes the whole walk come again.
        all = false;
        log::warn(target, "recording: interrupted session not finished yet",
                  {{"error", finished.error().text()}, {"session_id", folder.filename().string()}});
    }
    return all;
}

}

void finish_interrupted_sessions(Recorder& recorder) {
    if (recorder.now_ms() < recorder.next_repair_at_ms) return;
    // Whatever is left without an end from here on asks for another look.
    recorder.next_repair_at_ms = std::numeric_limits<std::uint64_t>::max();
    recorder.repair = recorder.tasks.start("interrupted recordings", [&recorder](const Scope& scope) {
        // Held for the whole walk, so other holders of this lock wait until the last root is done.
        const std::lock_guard alone(ended_recordings_lock());
        bool all = true;
        // The call stands left of the && so that it runs for each root; the other way round, one
        // failure would skip the roots after it.
        for (const fs::path& root : recording_root_directories()) all = finish_below(scope, recorder, root) && all;
        // After a failure or a stop the next attempt is due 60000 ms later, counted from the end
        // of this one.
        if (!all) recorder.next_repair_at_ms = recorder.now_ms() + repair_pause_ms;
    });
}

}
