/*
 * Builds the JSON that tells pages what the recorder is doing, and picks the scenes worth seeing
 * first. The payload is laid down in layers: defaults for every member that a session would fill,
 * then the state of the recorder as a whole, then the session's own values if there is one. Later
 * layers replace earlier ones, so their order matters. Pages thus find the same members with and
 * without a session.
 */
#include "services/recording/session/state_payload.hpp"
#include <algorithm>
#include "services/recording/documents/log_limiter.hpp"
#include "services/recording/documents/session_documents.hpp"

namespace tarnivel::recording {

namespace {

// Bounds only the filling up at the end of recommended_scene_ids(). The four kinds before it give
// at most four ids, so the total stays within it.
constexpr std::size_t most_recommended = 5;

// Each member set here by name also has a default in without_session(). A new one belongs in both,
// or it would be missing whenever no session runs.
void add_session(Json& payload, const RecordingSession& session) {
    const SceneState& scenes = session.scenes;
    // Keeps the look for the scene index from throwing. If the look fails, the index counts as not
    // ready.
    std::error_code error;
    const auto scene_index = session.file(session_files::scene_index);
    const Json members = Json::object({
        {"frameCount", scenes.frame_count},
        {"frameRingCount", scenes.ring.size()},
        {"gameId", session.identity.game_id},
        {"lastFrameAt", scenes.last_capture_at_ms},
        {"lastFramePath", scenes.ring.empty() ? Json() : Json(scenes.ring.back().file.string())},
        {"lastSampleAt", session.last_sample_at_ms},
        {"lastSceneCaptureError", scenes.last_error},
        {"outputDir", session.folder.string()},
        {"playbackVideo", playback_video_record(session)},
        {"recommendedSceneCount", recommended_scene_ids(scenes.scenes).size()},
        {"runtimeDecisionEventCount", session.decision_event_count()},
        {"sampleCount", session.sample_count},
        {"samplesPath", session.file(session_files::samples).string()},
        {"sceneCaptureReason", scenes.reason},
        {"sceneCaptureStatus", scenes.status},
        {"sceneCount", scenes.scenes.size()},
        {"sceneIndexPath", scene_index.string()},
        {"sceneIndexReady", !session.telemetry_only() && std::filesystem::exists(scene_index, error)},
        {"sessionId", session.id},
        {"sessionMode", session.telemetry_only() ? "telemetry_only" : "recording"},
        {"startedAt", session.started_at_ms},
        {"videoReady", playback_video_ready(session.video)},
    });
    for (const auto& [key, value] : members.members()) payload.set(key, value);
    // Set only when the session has an error, so that the recorder's own lastError, already in the
    // payload, isn't wiped out by an empty one.
    if (session.last_error) payload.set("lastError", *session.last_error);
}

// Texts, times and records become null, counts 0 and flags false, so each member keeps a kind of
// value that a page can expect.
Json without_session() {
    Json payload = Json::object();
    for (const char* key : {"gameId", "lastFrameAt", "lastFramePath", "lastSampleAt", "lastSceneCaptureError",
                            "outputDir", "playbackVideo", "samplesPath", "sceneCaptureReason", "sceneCaptureStatus",
                            "sceneIndexPath", "sessionId", "sessionMode", "startedAt"})
        payload.set(key, nullptr);
    for (const char* key : {"frameCount", "frameRingCount", "recommendedSceneCount", "runtimeDecisionEventCount",
                            "sampleCount", "sceneCount"})
        payload.set(key, 0);
    for (const char* key : {"sceneIndexReady", "videoReady"}) payload.set(key, false);
    return payload;
}

}

Json recording_state_payload(const RecordingRuntimeState& state, Json capture) {
    const bool fallback = state.session && state.session->video.fallback_reason;
    // Video counts as supported unless `capture` says otherwise. These members are read here
    // because `capture` is moved into the payload further down.
    const bool video = capture["supported"].as_bool().value_or(true);
    // A session reports the backend that it really uses, which can differ from the one that would
    // be selected now. Without either it is "unselected".
    const std::string backend = state.session
                                    ? state.session->video.capture_backend
                                    : std::string(capture["selectedBackend"].as_text().value_or("unselected"));
    Json payload = without_session();
    // The playbackVideo in here says whether video can be had at all; the one at the top of the
    // payload is the session's video record, or null.
    payload.set("capabilities", Json::object({{"captureBackend", backend},
                                              {"captureFallback", fallback},
                                              {"liveClientTelemetry", true},
                                              {"playbackVideo", video},
                                              {"representativeFrames", true},
                                              {"runtimeDecisionEvents", true},
                                              {"sceneIndex", true},
                                              {"video", video},
                                              {"videoForAi", false}}));
    payload.set("captureCapabilities", std::move(capture));
    payload.set("diagnosticLogLimiter", recording_log_limiter().snapshot());
    payload.set("enabled", state.video_allowed);
    payload.set("lastCompletedDiagnostic", state.last_completed);
    payload.set("lastError", state.last_error);
    payload.set("lastEventAt", state.updated_at_ms);
    payload.set("phase", game_phase_label(state.last_phase));
    payload.set("schemaVersion", "tarnivel_recording_runtime_state_v1");
    payload.set("status", state.status);
    payload.set("success", true);
    payload.set("telemetryEnabled", state.telemetry_allowed);
    // Has to come last, since it replaces the defaults and possibly lastError.
    if (state.session) add_session(payload, *state.session);
    return payload;
}

// The best scene of each kind comes first, in the fixed order of kinds and whatever its score; the
// best of the rest fill up. Objectives scored 9, 7 and 5 and a kill scored 3 give the order 9, 3,
// 7, 5.
std::vector<std::string> recommended_scene_ids(const std::vector<SceneRecord>& scenes) {
    std::vector<std::string> ids;
    for (const char* kind : {"objective", "teamfight", "death", "kill"}) {
        const SceneRecord* best = nullptr;  // the later one of two that are equally good
        for (const SceneRecord& scene : scenes)
            if (scene.kind == kind && (!best || !(best->score > scene.score))) best = &scene;
        if (best) ids.push_back(best->id);
    }
    // Pointers spare copies of the scenes and leave the caller's list in its order. They hold
    // because `scenes` doesn't change in here.
    std::vector<const SceneRecord*> others;
    for (const SceneRecord& scene : scenes) others.push_back(&scene);
    // Among equal scores the earlier game time wins, and scenes equal in both keep the order of
    // the list.
    std::ranges::stable_sort(others, [](const SceneRecord* a, const SceneRecord* b) {
        return a->score != b->score ? a->score > b->score : a->game_time < b->game_time;
    });
    for (const SceneRecord* scene : others) {
        if (ids.size() >= most_recommended) break;
        // The sorted list still holds the scenes picked by kind, so ids already there are passed
        // over.
        if (std::ranges::find(ids, scene->id) == ids.end()) ids.push_back(scene->id);
    }
    return ids;
}

}
