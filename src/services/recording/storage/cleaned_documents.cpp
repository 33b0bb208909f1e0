/*
 * Brings a recording's scene index, its entry in the index of all recordings and its manifest into
 * line with the files still on the disk after a clean-up. note_cleanup runs the steps in that
 * order, and each relies on the one before: the entry is filled from the refreshed scene index,
 * and the manifest's assets from the new `storageCleanup` stamp. That stamp also lets a later run
 * see that there is nothing to do. The refresh functions change the given JSON in place and leave
 * writing to the caller.
 */
#include "services/recording/storage/cleaned_documents.hpp"
#include <algorithm>
#include "base/core/async.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/session_assets.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/lookup/source_index.hpp"
#include "services/recording/storage/session_cleanup.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::string_view cleanup_key = "storageCleanup";

fs::path playback_file(const fs::path& folder) { return folder / session_files::scenes / playback_file_name; }

// "Removed" means not there now, so a recording that never had samples is stamped like one that
// lost them. The error_code keeps a failed look at the disk from throwing.
Json cleanup_stamp(const fs::path& folder, std::uint64_t now_ms) {
    std::error_code error;
    return Json::object({{"atUnixMs", now_ms},
                         {"telemetryRemoved", !fs::exists(folder / session_files::samples, error)},
                         {"videoRemoved", !fs::exists(playback_file(folder), error)}});
}

bool tells_what_is_left(const Json& manifest, const fs::path& folder) {
    // The time of 0 is of no account, as only the two flags are compared. A manifest without a
    // stamp matches neither, so it counts as out of date.
    const Json now = cleanup_stamp(folder, 0);
    return std::ranges::all_of(std::initializer_list<const char*>{"telemetryRemoved", "videoRemoved"},
                               [&](const char* key) { return manifest[cleanup_key][key] == now[key]; });
}

// Where the manifest says that a file lies or was to lie
fs::path stated_path(const Json& manifest, std::string_view name, const fs::path& folder, const fs::path& otherwise) {
    // The planned path goes first; `paths` is asked only if that one doesn't resolve, and the
    // default place comes last.
    for (const char* paths : {"plannedPaths", "paths"})
        if (auto path = resolve_recording_path(folder, text_of(manifest[paths][name]))) return *path;
    return otherwise;
}

std::string video_reason(const Json& status) {
    if (!status.is_text()) return "playback_not_attempted";
    return status.as_text() == "unsupported" ? "unsupported_platform" : std::string(text_of(status));
}

bool is_usable(const fs::path& folder, const Json& stored) {
    const auto path = resolve_recording_path(folder, text_of(stored));
    return path && is_usable_file(*path);
}

// Names the members that describe one file of a scene, so that frame and video share the same
// code. `keys` lists the members its path is read from; the other three are written to.
struct SceneFile {
    const char* exists;
    const char* path;
    const char* planned;
    Keys keys;
};

bool refresh_scene_file(Json& scene, const fs::path& folder, const SceneFile& file, bool may_exist) {
    const Json* stated = first_member(std::as_const(scene), file.keys);
    // If the file may not exist, or no path is stated, the disk isn't asked at all.
    const bool there = may_exist && stated && is_usable(folder, *stated);
    scene.set(file.exists, there);
    if (!there) keep_only_as_planned(scene, file.planned, file.path);
    return there;
}

bool refresh_scene(Json& scene, const fs::path& folder, std::uint64_t now_ms) {
    const SceneFile frame{"representative_frame_exists", "representative_frame_path",
                          "representative_frame_planned_path", scene_frame_keys};
    const SceneFile video{"video_exists", "video_path", "video_planned_path", scene_video_keys};
    refresh_scene_file(scene, folder, frame, true);
    // Only an explicit false rules the video out. If the member is missing or not a flag, the disk
    // decides; if it is false, a usable file at the stated path doesn't bring the video back.
    const Json* had_video = first_member(std::as_const(scene), {"video_exists", "videoExists"});
    const bool has_video = refresh_scene_file(scene, folder, video, !had_video || had_video->as_bool() != false);
    // A protected scene keeps its retention state and statuses; for it only the files' flags and
    // paths follow the disk.
    if (!scene_is_protected(scene)) {
        scene.set("retention_state", "expired");
        scene.set("cleanup_policy", "deleted_after_retention");
        scene.set("asset_cleanup_at_unix_ms", now_ms);
        scene.set("frame_status", "expired");
        scene.set("clip_status", "expired");
    }
    return has_video;
}

void refresh_playback_video(Json& video, const fs::path& folder) {
    const Json& stored = video;
    // The planned path serves when `path` holds no text, so there is still a place to look once
    // the path has been given up.
    const bool there = is_usable(folder, stored["path"].is_text() ? stored["path"] : stored["planned_path"]);
    video.set("exists", there);
    video.set("ready", there);
    // A video that is still there keeps its status and reason.
    if (there) return;
    keep_only_as_planned(video, "planned_path", "path");
    video.set("status", "expired");
    video.set("reason", "removed_by_retention");
}

Result<> refresh_source_entry(const StoredSession& session, const Json& scene_index, std::uint64_t now_ms) {
    // One that doesn't know the recording is left alone.
    const std::string id = session.id();
    // An index that can't be read becomes an empty value and is treated like one that doesn't know
    // the recording: nothing is written and no error is returned.
    const Json index = read_json(session.root / source_index_name).value_or(Json());
    if (!index["sessions"][id].is_object()) return {};
    // Reads the flags that refresh_scene just set, so the scene index has to be refreshed before
    // this runs.
    const bool has_frames = std::ranges::any_of(scene_index["scenes"].items(), [](const Json& scene) {
        return scene["representative_frame_exists"].as_bool() == true;
    });
    return change_source_index(session.root, now_ms, [&](Json& sessions) {
        Json& entry = sessions.member(id);
        entry.set("representativeFramesReady", has_frames);
        entry.set("videoReady", scene_index["summary"]["video_ready"].as_bool() == true);
        entry.set("cleanupUpdatedAtUnixMs", now_ms);
        // Comes after videoReady is set, since it may take that back: it turns ready flags off for
        // missing files but doesn't turn them on.
        check_source_entry_integrity(entry, now_ms);
    });
}

}

void refresh_manifest_sources(Json& manifest, const fs::path& folder, std::uint64_t now_ms) {
    const Json& stored = manifest;
    // A missing or non-numeric count is taken as 0, that is, as nothing recorded of that kind.
    const auto counts = [&](const char* key) { return stored[key].as_u64().value_or(0) > 0; };
    // References into the manifest itself, so they have to be used up before the first set() below
    // changes it.
    const Json &video = stored["playbackVideo"], &cleanup = stored[cleanup_key];
    std::vector<NamedAsset> assets = session_assets({.folder = folder,
                                                     .samples = counts("sampleCount"),
                                                     .decision_events = counts("runtimeDecisionEventCount"),
                                                     .frames = counts("frameCount"),
                                                     .scenes = counts("sceneCount"),
                                                     .video = playback_file(folder),
                                                     .video_status = text_of(video["status"]),
                                                     .video_ready = video["ready"].as_bool() == true,
                                                     .video_reason = video_reason(video["status"])});
    for (auto& [name, asset] : assets) {
        // The output folder keeps the path session_assets gave it; for the others the manifest's
        // own word comes before the default place.
        if (name != "outputDir") asset.path = stated_path(stored, name, folder, asset.path);
        // Scenes and playback video share the one videoRemoved flag. The flags are read from the
        // stamp, so a caller has to set a new stamp before this.
        asset.cleaned = (name == "liveClientSamples" && cleanup["telemetryRemoved"].as_bool() == true) ||
                        (one_of(name, {"scenes", "playbackVideo"}) && cleanup["videoRemoved"].as_bool() == true);
    }
    SessionAssets summary = summarize_assets(assets, now_ms);
    manifest.set("assetContractVersion", asset_contract);
    manifest.set("assets", std::move(summary.manifest));
    manifest.set("paths", std::move(summary.paths));
    manifest.set("plannedPaths", std::move(summary.planned_paths));
}

void refresh_scene_index_assets(Json& scene_index, const fs::path& folder, std::uint64_t now_ms) {
    const Json& stored = scene_index;
    bool any_video = false;
    // refresh_scene stands on the left of the || on purpose: the other way round, the first scene
    // with a video would keep all later ones from being refreshed.
    if (stored["scenes"].is_array())
        for (Json& scene : scene_index.member("scenes").items())
            if (scene.is_object()) any_video = refresh_scene(scene, folder, now_ms) || any_video;
    // The two summaries spell the flag differently, and neither is created if it isn't there.
    if (stored["summary"].is_object()) scene_index.member("summary").set("video_ready", any_video);
    if (stored["recordingSummary"].is_object()) scene_index.member("recordingSummary").set("videoReady", any_video);
    if (stored["playback_video"].is_object()) refresh_playback_video(scene_index.member("playback_video"), folder);
}

void check_source_entry_integrity(Json& entry, std::uint64_t now_ms) {
    struct Row {
        const char* path;
        const char* planned;
        const char* ready;  // none for the manifest
    };
    constexpr Row rows[] = {{"manifestPath", "manifest", nullptr},
                            {"liveClientSamplesPath", "liveClientSamples", "liveClientTelemetryReady"},
                            {"coachNotesPath", "coachNotes", "coachNotesReady"},
                            {"runtimeDecisionEventsPath", "runtimeDecisionEvents", "runtimeDecisionEventsReady"},
                            {"sceneIndexPath", "sceneIndex", "sceneIndexReady"},
                            {"videoPath", "playbackVideo", "videoReady"}};
    if (!entry.is_object()) return;
    // A copy, so the plan can be added to while the entry is being changed; it is put back at the
    // end.
    Json planned = std::as_const(entry)["plannedPaths"];
    if (!planned.is_object()) planned = Json::object();
    for (const Row& row : rows) {
        const std::string stated(trim(text_of(std::as_const(entry)[row.path])));
        // Remembers the stated path before it may be cleared. Say videoPath is "a.mp4" without a
        // plan: the plan becomes "a.mp4", and if the file is gone, videoPath turns null and
        // videoReady false. The next check still looks for "a.mp4" and restores videoPath if the
        // file is back, but leaves videoReady alone.
        if (!planned.contains(row.planned) && !stated.empty()) planned.set(row.planned, stated);
        const std::string path(trim(text_of(std::as_const(planned)[row.planned])));
        const bool there = !path.empty() && is_usable_file(path);
        entry.set(row.path, there ? Json(path) : Json());
        if (!there && row.ready) entry.set(row.ready, false);
    }
    entry.set("plannedPaths", std::move(planned));
    entry.set("assetContractVersion", asset_contract);
    entry.set("assetIntegrityCheckedAtUnixMs", now_ms);
}

// The manifest comes last: until it tells what is left, all this is done again.
Result<> note_cleanup(StoredSession& session, SessionDocuments documents, const CleanupNote& note) {
    auto& [manifest, scene_index] = documents;
    // Even if nothing was removed now, an outdated stamp means an earlier run didn't finish its
    // writing, or files went some other way.
    if (!note.removed_any && tells_what_is_left(manifest, session.folder)) return {};
    // Set up before the first write, so that it also covers the returns after a failed one. A
    // newer age would keep the recording from its turn in later clean-ups.
    const AtExit as_old_as_before([&] { keep_age(session); });
    refresh_scene_index_assets(scene_index, session.folder, note.now_ms);
    TRY(write_recording_json(session.folder / session_files::scene_index, scene_index));
    TRY(refresh_source_entry(session, scene_index, note.now_ms));
    // Without a readable manifest the other two documents are still brought up to date, but no
    // stamp is left, so the next run does it again.
    if (!manifest.is_object()) return {};
    manifest.set(cleanup_key, cleanup_stamp(session.folder, note.now_ms));
    refresh_manifest_sources(manifest, session.folder, note.now_ms);
    return write_recording_json(session.folder / session_files::manifest, manifest);
}

}
