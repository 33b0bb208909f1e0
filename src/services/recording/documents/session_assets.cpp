/*
 * Works out which files a recording should have, which are on disk and which can be used, and
 * gathers the answers into path tables and a manifest. summarize_session_assets boils a session
 * down to a few flags, session_assets turns these into a fixed list of named questions, and
 * asset_availability_record checks each question against the disk. summarize_assets then spreads
 * the records over the three parts of SessionAssets. Nothing is kept between calls, so a result
 * holds only for the moment it was made.
 */
#include "services/recording/documents/session_assets.hpp"
#include "base/core/text.hpp"
#include "services/recording/files/safe_files.hpp"

namespace tarnivel::recording {

namespace {

// symlink_status doesn't follow links, so a link counts as neither file nor folder, whatever it
// points to. With the error code passed in, a failed look-up doesn't throw but comes out as false.
bool exists(const AssetQuestion& asset) {
    std::error_code error;
    const auto status = std::filesystem::symlink_status(asset.path, error);
    return asset.is_folder ? std::filesystem::is_directory(status) : std::filesystem::is_regular_file(status);
}

}

// The questions are filled in by position: path, is_folder, expected, may_be_usable, reason. A new
// field placed among these in AssetQuestion would shift the values. cleaned keeps its default of
// false, so no question from here ends up as "expired".
std::vector<NamedAsset> session_assets(const ExpectedAssets& expected) {
    const auto reason = [](bool wanted, const char* yes, const char* no) { return std::string(wanted ? yes : no); };
    const auto file = [&](std::string_view name) { return expected.folder / name; };
    // A video counts as expected once its capture was at least tried, so a failed one isn't
    // reported as "not_recorded".
    const bool attempted =
        is_video_status_active(expected.video_status) || one_of(expected.video_status, {"ready", "failed"});
    // A ready playback video makes the scenes folder expected too, even when the session lists no
    // scene.
    const bool scenes = expected.scenes || expected.video_ready;
    return {
        {"outputDir", {expected.folder, true, true, true, "ok"}},
        {"liveClientSamples",
         {file(session_files::samples), false, expected.samples, true,
          reason(expected.samples, "sample_file_expected", "no_samples_recorded")}},
        {"coachNotes", {file(session_files::coach_notes), false, false, true, "coach_notes_optional"}},
        {"runtimeDecisionEvents",
         {file(session_files::decision_events), false, expected.decision_events, true,
          reason(expected.decision_events, "runtime_events_expected", "no_runtime_events_recorded")}},
        {"sceneIndex", {file(session_files::scene_index), false, true, true, "scene_index_required"}},
        {"sceneFrames",
         {file(session_files::scene_frames), true, expected.frames, true,
          reason(expected.frames, "frame_capture_expected", "no_frames_recorded")}},
        {"scenes",
         {file(session_files::scenes), true, scenes, true,
          reason(scenes, "scene_assets_expected", "no_scene_assets_recorded")}},
        {"playbackVideo", {expected.video, false, attempted, expected.video_ready, expected.video_reason}},
    };
}

Json asset_availability_record(const AssetQuestion& asset) {
    const bool there = exists(asset);
    const bool usable =
        asset.may_be_usable && (asset.is_folder ? is_usable_folder(asset.path) : is_usable_file(asset.path));
    const bool expired = asset.cleaned && asset.expected;
    // The first match wins, so the order matters. A sample file that is there but not usable is
    // "corrupt" if samples were expected, yet "not_recorded" if none were, because expectation is
    // asked before presence.
    const std::string_view status = usable                                    ? "available"
                                    : expired                                 ? "expired"
                                    : asset.reason.starts_with("unsupported") ? "not_supported"
                                    : !asset.expected                         ? "not_recorded"
                                    : there                                   ? "corrupt"
                                                                              : "missing";
    const Json path = asset.path.string();
    return Json::object({{"exists", there},
                         {"kind", asset.is_folder ? "directory" : "file"},
                         {"path", usable ? path : Json()},
                         {"plannedPath", path},
                         {"reason", usable                       ? "ok"
                                    : expired                    ? "removed_by_retention"
                                    : trim(asset.reason).empty() ? status
                                                                 : std::string_view(asset.reason)},
                         {"status", status},
                         {"usable", usable}});
}

SessionAssets summarize_assets(const std::vector<NamedAsset>& assets, std::uint64_t now_ms) {
    SessionAssets summary{Json::object(), Json::object(), Json()};
    Json items = Json::object();
    for (const NamedAsset& asset : assets) {
        // set hands back the stored record, and both tables are filled from it before items is
        // moved into the manifest below.
        const Json& record = items.set(asset.name, asset_availability_record(asset.question));
        summary.paths.set(asset.name, record["path"]);
        summary.planned_paths.set(asset.name, record["plannedPath"]);
    }
    summary.manifest =
        Json::object({{"items", std::move(items)}, {"observedAtUnixMs", now_ms}, {"schemaVersion", asset_contract}});
    return summary;
}

SessionAssets summarize_session_assets(const RecordingSession& session, std::string_view status, std::uint64_t now_ms) {
    return summarize_assets(
        session_assets({.folder = session.folder,
                        .samples = session.sample_count > 0,
                        .decision_events = session.decision_event_count() > 0,
                        .frames = session.scenes.frame_count > 0,
                        .scenes = !session.scenes.scenes.empty(),
                        .video = session.video.path,
                        .video_status = session.video.status,
                        .video_ready = playback_video_ready(session.video),
                        .video_reason = session.video.reason.empty() ? std::string(status) : session.video.reason}),
        now_ms);
}

}
