/*
 * Brings a recording's scene index into agreement with the video that really lies in its folder.
 * read_present_scene_index loads the index, fills in end times for early ones and then reconciles
 * it; the changes are made to the Json in memory, not to the file. Filling in comes first, because
 * it reads the scenes' start times, which the reconciliation overwrites. The reconciliation checks
 * the video, builds clock segments from the manifest, and from these sets the fields of the video,
 * the scenes and the summaries.
 */
#include <cmath>
#include <functional>
#include "base/core/atomic_file.hpp"
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/video/video_clock.hpp"

namespace tarnivel::recording {

namespace {

// What the index says of the video itself, else what the first scene says that names one
std::string_view video_path_in(const Json& index, const std::function<bool(const Json&)>& names_video) {
    // Any text is taken here, while the scenes' paths must pass names_video: one caller refuses
    // blank paths, the other accepts any text.
    for (const char* key : {"path", "planned_path"})
        if (index["playback_video"][key].is_text()) return text_of(index["playback_video"][key]);
    for (const Json& scene : index["scenes"].items())
        for (const char* key : {"video_path", "video_planned_path"})
            if (names_video(scene[key])) return text_of(scene[key]);
    return "";
}

// In seconds; nothing when there is no video in the recording's folder that plays.
std::optional<double> video_duration(const std::filesystem::path& folder, std::string_view path) {
    const auto file = resolve_recording_path(folder, path);
    // The path comes from a document, so the file must lie within the recording's folder before it
    // is opened and checked.
    if (!file || !file_within_directory(folder, *file)) return {};
    const auto video = recorder::validate_playback_mp4(*file);
    return video ? std::optional(video->duration_seconds) : std::nullopt;
}

// Null unless the clock belongs to the match that the index is of.
Json clock_segments(const Json& index, const std::filesystem::path& folder, double duration) {
    const Json manifest = read_json(folder / session_files::manifest).value_or(Json());
    const auto game = json_i64_or_text(manifest["gameId"]);
    // Two missing ids don't count as the same match. A missing manifest ends here too, as it has
    // no game id.
    if (!game || game != json_i64_or_text(index["game_id"])) return {};
    return build_video_clock_segments(manifest["researchVisualClock"], duration);
}

Json place_of(const Json& scene, const Json& segments, std::optional<double> duration) {
    const auto time = scene["game_time"].as_f64(), start = scene["start"].as_f64(), end = scene["end"].as_f64();
    if (!duration || !time || !start || !end) return {};
    return video_clock_summary(segments, *duration, *time, {*start, *end});
}

// When the match's clock stood where the video begins
std::optional<double> start_of_video(const Json& index) {
    if (const auto start = json_f64_or_text(index["playback_video"]["start_game_time"])) return start;
    for (const Json& scene : index["scenes"].items())
        if (const auto start = json_f64_or_text(scene["video_start_game_time"])) return start;
    return {};
}

void set_end_unless_known(Json& record, const char* key, double end) {
    // A number kept as text counts as known as well and is left alone.
    if (!json_f64_or_text(std::as_const(record)[key])) record.set(key, end);
}

void backfill_playback_end_game_time(Json& index, double duration) {
    const auto start = start_of_video(index);
    // Written as negated comparisons so that NaN is refused along with negative values. A start of
    // 65 and a duration of 1800 give an end of 1865.
    if (!start || !(*start >= 0) || !(duration > 0) || !std::isfinite(*start + duration)) return;
    const double end = *start + duration;
    if (std::as_const(index)["playback_video"].is_object())
        set_end_unless_known(index.member("playback_video"), "end_game_time", end);
    if (!std::as_const(index)["scenes"].is_array()) return;
    for (Json& scene : index.member("scenes").items()) {
        const Json& known = scene;
        // Both conditions must hold; other scenes don't get the end of the playback video.
        if (known["video_purpose"] == Json("user_playback_only") && known["video_exists"] == Json(true))
            set_end_unless_known(scene, "video_end_game_time", end);
    }
}

// Early recordings didn't say when their video ends.
void refresh_legacy_scene_index_video(Json& index, const std::filesystem::path& folder) {
    if (std::as_const(index)["schema_version"] != Json("1.0")) return;
    const auto names_video = [](const Json& path) { return !trim(text_of(path)).empty(); };
    if (const auto duration = video_duration(folder, video_path_in(index, names_video)))
        backfill_playback_end_game_time(index, *duration);
}

}

Json read_present_scene_index(const std::filesystem::path& file) {
    Json index = read_json(file).value_or(Json());
    if (!index.is_object()) return {};
    refresh_legacy_scene_index_video(index, file.parent_path());
    reconcile_scene_index_playback(index, file);
    return index;
}

void reconcile_scene_index_playback(Json& index, const std::filesystem::path& file) {
    const Json& read = index;
    // Null if there is no playable file; the places of all scenes then become null too.
    const auto duration = video_duration(file.parent_path(), video_path_in(read, &Json::is_text));
    const Json segments = clock_segments(read, file.parent_path(), duration.value_or(0));
    // Read before "ready" is overwritten below. A playable file alone isn't enough: an index that
    // says it isn't ready stays that way.
    const bool available = read["playback_video"]["ready"].as_bool() == true && duration;
    if (read["playback_video"].is_object()) {
        Json& video = index.member("playback_video");
        // Removed first, so that old values don't survive when the video is available but has no
        // clock segments.
        video.erase("duration_sec");
        video.erase("aligned_windows");
        for (const char* key : {"ready", "exists"}) video.set(key, available);
        if (available && !segments.is_null()) {
            video.set("duration_sec", *duration);
            video.set("aligned_windows", segments);
        }
        if (!available) {
            keep_only_as_planned(video, "planned_path", "path");
            video.set("status", "unavailable");
            video.set("reason", "playback_file_missing_or_invalid");
            video.erase("url");
        }
    }
    if (read["scenes"].is_array())
        for (Json& scene : index.member("scenes").items()) {
            if (!scene.is_object()) continue;
            // Worked out anew from the scene's own times. Where it is null, the keys below are set
            // to null, so no earlier clock values remain.
            const Json place = place_of(scene, segments, duration);
            // The scene's own flag can only be withdrawn here, never granted: it must have been
            // true, with a video available and a place found in it.
            const bool exists =
                available && std::as_const(scene)["video_exists"].as_bool() == true && place.is_object();
            for (const char* key : {"video_start_game_time", "video_end_game_time", "video_seek_time",
                                    "video_duration_sec", "video_clock_segments", "video_clock_source"})
                scene.set(key, place[key]);
            scene.set("video_exists", exists);
            // Only a scene without its video loses the URL and has its path fields reduced to the
            // planned one.
            if (exists) continue;
            keep_only_as_planned(scene, "video_planned_path", "video_path");
            scene.erase("video_url");
        }
    // Two spellings of the summary get the same answer, each only if it is there already.
    for (const auto& [record, key] : std::initializer_list<std::pair<const char*, const char*>>{
             {"summary", "video_ready"}, {"recordingSummary", "videoReady"}})
        if (read[record].is_object()) index.member(record).set(key, available);
}

}
