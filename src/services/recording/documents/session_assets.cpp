#include "services/recording/documents/session_assets.hpp"
#include "base/core/text.hpp"
#include "services/recording/files/safe_files.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::string_view contract = "recording_asset_manifest_v1";

bool exists(const AssetQuestion& asset) {
    std::error_code error;
    const auto status = std::filesystem::symlink_status(asset.path, error);
    return asset.is_folder ? std::filesystem::is_directory(status) : std::filesystem::is_regular_file(status);
}

struct NamedAsset {
    std::string_view name;
    AssetQuestion question;
};

std::vector<NamedAsset> session_assets(const RecordingSession& session, std::string_view status) {
    const auto reason = [](bool expected, const char* yes, const char* no) { return std::string(expected ? yes : no); };
    const bool samples = session.sample_count > 0, events = session.decision_event_count > 0;
    const bool frames = session.scenes.frame_count > 0, video = playback_video_ready(session.video);
    const bool attempted =
        is_video_status_active(session.video.status) || one_of(session.video.status, {"ready", "failed"});
    const bool scenes = !session.scenes.scenes.empty() || video;
    return {
        {"outputDir", {session.folder, true, true, true, "ok"}},
        {"liveClientSamples",
         {session.file(session_files::samples), false, samples, true,
          reason(samples, "sample_file_expected", "no_samples_recorded")}},
        {"coachNotes", {session.file(session_files::coach_notes), false, false, true, "coach_notes_optional"}},
        {"runtimeDecisionEvents",
         {session.file(session_files::decision_events), false, events, true,
          reason(events, "runtime_events_expected", "no_runtime_events_recorded")}},
        {"sceneIndex", {session.file(session_files::scene_index), false, true, true, "scene_index_required"}},
        {"sceneFrames",
         {session.file(session_files::scene_frames), true, frames, true,
          reason(frames, "frame_capture_expected", "no_frames_recorded")}},
        {"scenes",
         {session.file(session_files::scenes), true, scenes, true,
          reason(scenes, "scene_assets_expected", "no_scene_assets_recorded")}},
        {"playbackVideo",
         {session.video.path, false, attempted, video,
          session.video.reason.empty() ? std::string(status) : session.video.reason}},
    };
}

}

Json asset_availability_record(const AssetQuestion& asset) {
    const bool there = exists(asset);
    const bool usable =
        asset.may_be_usable && (asset.is_folder ? is_usable_folder(asset.path) : is_usable_file(asset.path));
    const std::string_view status = usable                                    ? "available"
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
                                    : trim(asset.reason).empty() ? status
                                                                 : std::string_view(asset.reason)},
                         {"status", status},
                         {"usable", usable}});
}

SessionAssets summarize_session_assets(const RecordingSession& session, std::string_view status, std::uint64_t now_ms) {
    SessionAssets summary{Json::object(), Json::object(), Json()};
    Json items = Json::object();
    for (const NamedAsset& asset : session_assets(session, status)) {
        const Json& record = items.set(asset.name, asset_availability_record(asset.question));
        summary.paths.set(asset.name, record["path"]);
        summary.planned_paths.set(asset.name, record["plannedPath"]);
    }
    summary.manifest =
        Json::object({{"items", std::move(items)}, {"observedAtUnixMs", now_ms}, {"schemaVersion", contract}});
    return summary;
}

}
