/*
 * Joins the clips filmed from a replay to the scenes of the same match. `collect_clip_evidence`
 * changes the scene manifest in place: it matches clips to scenes by id, then lets a completed
 * clip become the video or marks the scene as expired. Video recorded during play keeps its path
 * in both cases. `with_replay_clip_urls` works apart from this, on a copy of a single clip, and
 * decides which addresses a page gets.
 */
#include "commands/postgame/scenes/clip_evidence.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/timeline/match_timeline.hpp"
#include "commands/postgame/scenes/scene_fields.hpp"
#include "services/recording/files/recording_addresses.hpp"

namespace tarnivel::commands {

namespace {

std::int64_t game_of(const Json& manifest) { return timeline_int_by_keys(manifest, {"gameId", "game_id"}); }

// A replay clip may replace only an older one, never what was recorded while the match was played.
bool may_take_video(const Json& scene) {
    const std::string_view path = json_trimmed_string(scene["video_path"]);
    return path.empty() || is_replay_clip_path(path);
}

// A recording keeps its path and any address it has under either spelling; the clip's address only
// fills an empty one. The scene counts as ready in each case.
void show_clip(Json& scene, const Json& clip) {
    const Json& before = scene;
    if (may_take_video(before)) {
        scene.set("video_path", clip["filePath"]);
        scene.set("video_url", clip["fileUrl"]);
    } else if (scene_text(before, "video_url", "videoUrl").empty()) {
        scene.set("video_url", clip["fileUrl"]);
    }
    scene.set("asset_state", "video_ready");
    scene.member("evidence_quality").set("video", true);
}

void show_that_clip_is_gone(Json& scene) {
    if (!may_take_video(scene)) return;
    scene.set("video_path", nullptr);
    scene.set("video_url", nullptr);
    scene.set("asset_state", "expired");
}

Json address_of(const Json& path) {
    return path.is_text() ? Json(recording::overlay_url_for_recording_path(text_of(path))) : Json();
}

}

void collect_clip_evidence(Json& scene_manifest, const Json& clip_manifest) {
    const std::int64_t game = game_of(scene_manifest);
    // The test for a game below 1 comes first, so that two manifests that both carry 0 don't pass
    // for the same match.
    if (game < 1 || game != game_of(clip_manifest) || !std::as_const(scene_manifest)["scenes"].is_array()) return;
    bool has_clips = false, has_video = false;
    for (Json& scene : scene_manifest.member("scenes").items()) {
        const std::string id(scene_id(scene));
        if (id.empty()) continue;
        Json clips = Json::array();
        // Points into `clip_manifest`, not into the copies in `clips`, so it stays valid when
        // those are moved into the scene. The last completed clip wins: of completed, failed,
        // completed it is the third.
        const Json* completed = nullptr;
        for (const Json& clip : clip_manifest["clips"].items()) {
            if (json_trimmed_string(first_present_key(clip, {"sceneId", "scene_id"})) != id) continue;
            clips.push(clip);
            if (json_trimmed_string(clip["status"]) == "completed") completed = &clip;
        }
        // A scene that has no entry at all stays as it is; expired is for one whose clips are
        // listed but none completed.
        if (clips.empty()) continue;
        has_clips = true;
        has_video |= completed != nullptr;
        scene.set("clips", std::move(clips));
        scene.member("evidence_quality").set("replay_clip_manifest", true);
        if (completed)
            show_clip(scene, *completed);
        else
            show_that_clip_is_gone(scene);
    }
    // Coverage is updated only where the manifest already has it. Video is set to true or left
    // alone, since the match may have video from elsewhere.
    if (!has_clips || !std::as_const(scene_manifest)["sourceCoverage"].is_object()) return;
    Json& coverage = scene_manifest.member("sourceCoverage");
    coverage.set("replay_clip_manifest", true);
    if (has_video) coverage.set("video", true);
}

Json with_replay_clip_urls(const Json& clip) {
    if (!clip.is_object()) return clip;
    // Both are needed: a completed clip whose capture wasn't verified gets no address.
    const bool is_playable = clip["status"].as_text() == "completed" &&
                             first_present_key(clip, {"captureVerified", "capture_verified"}).as_bool() == true;
    Json shown = clip;
    // Written even when there is nothing to play, so an address that came in with the clip is
    // replaced by null. The frames below are treated alike, and entries that aren't objects are
    // passed over.
    shown.set("fileUrl", is_playable ? address_of(clip["filePath"]) : Json());
    if (clip["frames"].is_array())
        for (Json& frame : shown.member("frames").items())
            if (frame.is_object()) frame.set("url", is_playable ? address_of(std::as_const(frame)["path"]) : Json());
    return shown;
}

}
