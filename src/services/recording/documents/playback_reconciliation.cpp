#include "base/core/json_fields.hpp"
#include "base/core/missing.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/files/safe_files.hpp"

namespace tarnivel::recording {

namespace {

std::string_view video_path_in(const Json& index) {
    for (const char* key : {"path", "planned_path"})
        if (index["playback_video"][key].is_text()) return text_of(index["playback_video"][key]);
    for (const Json& scene : index["scenes"].items())
        for (const char* key : {"video_path", "video_planned_path"})
            if (scene[key].is_text()) return text_of(scene[key]);
    return "";
}

bool has_video(const Json& index, const std::filesystem::path& folder) {
    const auto file = resolve_recording_path(folder, video_path_in(index));
    return file && file_within_directory(folder, *file) && is_usable_file(*file);
}

void set_planned(Json& record, const char* planned, const char* present) {
    const Json* known = first_member(std::as_const(record), {planned, present});
    if (known && !known->is_null()) record.set(planned, Json(*known));
    record.set(present, nullptr);
}

}

void reconcile_scene_index_playback(Json& index, const std::filesystem::path& file) {
    const Json& read = index;
    const bool available = read["playback_video"]["ready"].as_bool() == true && has_video(read, file.parent_path());
    if (available) missing<"recording: places of scenes in the video">();
    if (read["playback_video"].is_object()) {
        Json& video = index.member("playback_video");
        video.erase("duration_sec");
        video.erase("aligned_windows");
        for (const char* key : {"ready", "exists"}) video.set(key, available);
        if (!available) {
            set_planned(video, "planned_path", "path");
            video.set("status", "unavailable");
            video.set("reason", "playback_file_missing_or_invalid");
            video.erase("url");
        }
    }
    if (read["scenes"].is_array())
        for (Json& scene : index.member("scenes").items()) {
            if (!scene.is_object()) continue;
            for (const char* key : {"video_start_game_time", "video_end_game_time", "video_seek_time",
                                    "video_duration_sec", "video_clock_segments", "video_clock_source"})
                scene.set(key, nullptr);
            scene.set("video_exists", false);
            set_planned(scene, "video_planned_path", "video_path");
            scene.erase("video_url");
        }
    for (const auto& [record, key] : std::initializer_list<std::pair<const char*, const char*>>{
             {"summary", "video_ready"}, {"recordingSummary", "videoReady"}})
        if (read[record].is_object()) index.member(record).set(key, available);
}

}
