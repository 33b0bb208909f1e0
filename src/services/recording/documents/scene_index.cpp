/*
 * Writes a recording's scene index, a JSON document built afresh from the session on each call.
 * write_scene_index fetches the recommended ids, orders the scenes by them, and has scene_entry
 * join each scene with its picture, its rank and its place in the finished video. VideoPlaces
 * examines the video once and then answers for every scene. Picture and video are both optional: a
 * scene without them still gets its entry, with statuses that tell what it has. The session is
 * only read, and must not change while the index is being built.
 */
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/scene_events.hpp"
#include "services/recording/documents/session_assets.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/session/state_payload.hpp"
#include "services/recording/video/video_clock.hpp"

// What a review shows first: the scenes of a match, the best ones in front.
namespace tarnivel::recording {

namespace {

// Only reported in buffer_policy. The real span of a scene comes from the constant around in
// scene_events.cpp, so the two have to change together.
constexpr double kept_around = 20;

// Points into the session's list of scenes, so it is valid only while that list stays as it is.
struct Ranked {
    const SceneRecord* scene;
    std::optional<std::size_t> rank;  // from 1, among the recommended ones
};

// Keeps every scene, recommended or not. Only those in the list of recommended ids get a rank,
// which is their position there plus one.
std::vector<Ranked> ranked_scenes(const std::vector<SceneRecord>& scenes, const std::vector<std::string>& recommended) {
    std::vector<Ranked> ranked;
    for (const SceneRecord& scene : scenes) {
        const auto place = std::ranges::find(recommended, scene.id);
        ranked.push_back({&scene, place == recommended.end()
                                      ? std::nullopt
                                      : std::optional<std::size_t>(place - recommended.begin() + 1)});
    }
    // A scene without a rank sorts as if it had the largest one, so the recommended scenes come
    // first in their own order, whatever their scores. With b and a recommended in that order, a
    // third scene c follows them even if it scores highest. The rest go by falling score, hence
    // the minus sign, then by time and id, which makes the order the same on each writing.
    std::ranges::stable_sort(ranked, {}, [](const Ranked& each) {
        return std::tuple(each.rank.value_or(SIZE_MAX), -each.scene->score, each.scene->game_time,
                          std::string_view(each.scene->id));
    });
    return ranked;
}

// Finds scenes in the finished video.
class VideoPlaces {
public:
    // The video is opened for validation only if the session calls it ready. If validation then
    // fails, ready() stays true while duration and segments keep their empty defaults, so
    // readiness alone doesn't promise that a scene can be found in the video.
    explicit VideoPlaces(const RecordingSession& session) : ready_(playback_video_ready(session.video)) {
        const auto file = ready_ ? recorder::validate_playback_mp4(session.video.path) : fail("not ready");
        if (!file) return;
        duration_ = file->duration_seconds;
        // Depends on the duration just read from the file, so it can't be moved ahead of the
        // validation.
        segments_ = build_video_clock_segments(visual_clock_record(session.video.clock), duration_);
    }
    bool ready() const { return ready_; }
    // Looks up the scene's own moment together with its span, so that a player can seek to the one
    // and show the other.
    Json place_of(const SceneRecord& scene) const {  // null where the video's clock doesn't reach
        return video_clock_summary(segments_, duration_, scene.game_time, {scene.start, scene.end});
    }

private:
    bool ready_;
    double duration_ = 0;
    Json segments_;
};

// Three separate facts go in here: whether a picture was kept for the scene, whether its file is
// usable now, and whether its game time is known. The first decides frame_status and the source.
Json frame_fields(const RecordingSession& session, const SceneRecord& scene) {
    const bool has_time = scene.frame && scene.frame->game_time;
    const bool exists = scene.frame && is_usable_file(scene.frame->file);
    // The planned path stays even when the file is gone, while representative_frame_path then
    // turns null. A deleted picture thus still reads as "ready", with representative_frame_exists
    // false and only the planned path filled.
    const Json planned = scene.frame ? Json(recording_stored_path(session.folder, scene.frame->file)) : Json();
    return Json::object({{"frame_status", scene.frame ? "ready" : "missing"},
                         {"representative_frame_clock_verified", has_time},
                         {"representative_frame_exists", exists},
                         {"representative_frame_path", exists ? planned : Json()},
                         {"representative_frame_planned_path", planned},
                         {"representative_frame_rule", scene.frame_rule},
                         {"representative_frame_source", scene.frame ? "native_window_capture" : "missing"},
                         {"representative_frame_t", has_time ? Json(*scene.frame->game_time) : Json()},
                         {"representative_frame_time_status", has_time ? "calibrated_source_capture" : "unknown"}});
}

// Position counts all scenes from 1 in the order shown, whereas recommended_rank is set just for
// recommended ones.
Json scene_entry(const RecordingSession& session, const VideoPlaces& places, const Ranked& ranked,
                 std::size_t position) {
    const SceneRecord& scene = *ranked.scene;
    // An object if the video covers the scene, else null; this one test decides video_exists,
    // video_path and clip_status. Without a place, clip_status still tells a video that is ready
    // but doesn't line up from one that isn't ready.
    const Json place = places.place_of(scene);
    // Written as video_planned_path in any case, and as video_path only for a scene that has a
    // place in the video.
    const std::string video = recording_stored_path(session.folder, session.video.path);
    Json entry = frame_fields(session, scene);
    const Json fields = Json::object({{"scene_id", scene.id},
                                      {"type", scene.kind},
                                      {"tags", Json::array({scene.kind})},
                                      {"title", scene.title},
                                      {"game_time", scene.game_time},
                                      {"start", scene.start},
                                      {"end", scene.end},
                                      {"event_refs", scene.event_refs},
                                      {"focus_involved", one_of(scene.kind, {"kill", "death"})},
                                      {"engagement_zone", nullptr},
                                      {"objective_family", nullptr},
                                      {"score", scene.score},
                                      {"score_breakdown", scene.score_breakdown},
                                      {"sort_order", position},
                                      {"recommended_rank", ranked.rank},
                                      {"retention_state", ranked.rank ? "recommended" : "candidate"},
                                      {"cleanup_policy", "delete_if_unselected"},
                                      {"clip_status", place.is_object() ? "full_match_playback_ready"
                                                      : places.ready()  ? "video_unaligned_frame_only"
                                                                        : "video_unavailable_frame_only"},
                                      {"video_exists", place.is_object()},
                                      {"video_path", place.is_object() ? Json(video) : Json()},
                                      {"video_planned_path", video},
                                      {"video_purpose", "user_playback_only"},
                                      {"video_ai_eligible", false},
                                      {"video_source", session.video.capture_backend}});
    // The picture's keys and these have no name in common, so joining them overwrites nothing. A
    // new key has to keep it that way.
    for (const auto& [key, value] : fields.members()) entry.set(key, value);
    // Set for every scene, placed or not, so that readers find the same keys in each entry.
    for (const char* key : {"video_clock_segments", "video_clock_source", "video_duration_sec", "video_end_game_time",
                            "video_seek_time", "video_start_game_time"})
        entry.set(key, place[key]);
    return entry;
}

// Describes the frame at the back of the ring, or gives null for an empty ring. The path here is
// the file's own, not the stored form that the other paths in this document use.
Json last_frame(const RecordingSession& session) {
    if (session.scenes.ring.empty()) return {};
    const FrameRingEntry& frame = session.scenes.ring.back();
    return Json::object({{"frameId", frame.id},
                         {"path", frame.file.string()},
                         {"observedAtUnixMs", frame.observed_at_ms},
                         {"capturedAtUnixMs", nullptr},
                         {"sourceCaptureMonotonicMs", frame.captured_monotonic_ms},
                         {"gameTime", frame.game_time},
                         {"captureTimeStatus", frame.game_time ? "calibrated_source_capture" : "unknown"},
                         {"sourceHandle", frame.window_handle},
                         {"width", frame.width},
                         {"height", frame.height}});
}

// The order of the tests matters: a session with telemetry only says so even after it has
// finished, and one with scenes disabled is "skipped", not "stopped". The last case returns a view
// into the session's own status, so the result must not outlive the session.
std::string_view capture_status(const RecordingSession& session, std::string_view status) {
    if (session.telemetry_only()) return "telemetry_only";
    if (!session.scenes.enabled) return "skipped";
    return status == "finished" ? "stopped" : std::string_view(session.scenes.status);
}

// Takes the capture status from the caller, so that all three places where the document states it
// agree.
Json diagnostics(const RecordingSession& session, std::string_view capture) {
    // Tells where a file of the session belongs, which doesn't mean that it has been written.
    const auto stored = [&](std::string_view name) {
        return recording_stored_path(session.folder, session.file(name));
    };
    // candidate_count covers all scenes, the recommended ones too, unlike the "candidate" in an
    // entry's retention_state, which leaves those out.
    return Json::object({{"candidate_count", session.scenes.scenes.size()},
                         {"capture_reason", session.scenes.reason},
                         {"capture_status", capture},
                         {"coach_notes_path", stored(session_files::coach_notes)},
                         {"frame_count", session.scenes.frame_count},
                         {"frame_ring_count", session.scenes.ring.size()},
                         {"last_frame", last_frame(session)},
                         {"last_scene_capture_error", session.scenes.last_error},
                         {"mime_type", "image/png"},
                         {"runtime_decision_event_count", session.decision_event_count()},
                         {"runtime_decision_events_path", stored(session_files::decision_events)},
                         {"segment_count", 0},
                         {"source_kind", "window_frame"},
                         {"video_capture", session.video.status},
                         {"video_capture_reason", session.video.reason}});
}

}

Result<> write_scene_index(const RecordingSession& session, const DocumentMoment& moment) {
    // Fetched once and used for the ranks, the count and the list of ids, which therefore match.
    const auto recommended = recommended_scene_ids(session.scenes.scenes);
    // Made before the loop so that the video is validated once and not again for each scene.
    const VideoPlaces places(session);
    Json scenes = Json::array();
    // The position is the number of entries so far plus one, taken before the new entry is added:
    // 1, 2, 3.
    for (const Ranked& ranked : ranked_scenes(session.scenes.scenes, recommended))
        scenes.push(scene_entry(session, places, ranked, scenes.size() + 1));
    const std::string_view capture = capture_status(session, moment.status);
    const bool ready = places.ready();
    // Counts the session's scenes and not the JSON array, which is moved into the document below.
    // With telemetry only, the index is still written but scene_index_ready is false.
    const Json summary = Json::object({{"frame_count", session.scenes.frame_count},
                                       {"recommended_count", recommended.size()},
                                       {"scene_count", session.scenes.scenes.size()},
                                       {"scene_index_ready", !session.telemetry_only()},
                                       {"video_ready", ready}});
    // videoReady follows the session's word that the video is ready, even if no scene could be
    // placed in it; until then videoMimeType is null.
    const Json recording = Json::object({{"captureBackend", session.video.capture_backend},
                                         {"captureEnabled", session.scenes.enabled},
                                         {"captureFallbackReason", session.video.fallback_reason},
                                         {"captureReason", session.scenes.reason},
                                         {"captureStatus", capture},
                                         {"mimeType", "image/png"},
                                         {"source", "rust_native_game_window_capture"},
                                         {"videoAiEligible", false},
                                         {"videoMimeType", ready ? Json("video/mp4") : Json()},
                                         {"videoPurpose", "user_playback_only"},
                                         {"videoReady", ready}});
    // A failed write goes back to the caller as the result. A missing stop reason is written as
    // empty text. generated_at is text in whole seconds, with the rest cut off, while
    // updated_at_unix_ms keeps the milliseconds as a number: 5999 gives "5" and 5999.
    return write_recording_json(
        session.file(session_files::scene_index),
        Json::object({{"schema_version", "1.2"},
                      {"format_version", 1},
                      {"rules_version", "rust-recorder-frame-playback-v4"},
                      {"asset_contract_version", asset_contract},
                      {"buffer_policy", Json::object({{"freeze_post_seconds", kept_around},
                                                      {"freeze_pre_seconds", kept_around},
                                                      {"ring_buffer_seconds", 40}})},
                      {"match_id", session.id},
                      {"game_id", session.identity.game_id},
                      {"phase", game_phase_label(moment.phase)},
                      {"sessionMode", session.telemetry_only() ? "telemetry_only" : "recording"},
                      {"stop_reason", moment.stop_reason.value_or("")},
                      {"generated_at", std::to_string(moment.now_ms / 1000)},
                      {"updated_at_unix_ms", moment.now_ms},
                      {"capture_enabled", session.scenes.enabled},
                      {"capture_status", capture},
                      {"diagnostics", diagnostics(session, capture)},
                      {"playback_video", playback_video_record(session)},
                      {"recommended_scene_ids", recommended},
                      {"recordingSummary", recording},
                      {"scenes", std::move(scenes)},
                      {"summary", summary}}));
}

}
