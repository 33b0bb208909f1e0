/*
 * Gathers what is on disk of one match into a single answer: the scenes, the coach's notes, the
 * logged decisions, the segments and the gaps. One record, the best by rank and then by time,
 * supplies the paths and the scene index. Scenes without a film in that index then borrow one from
 * the other filmed records. Addresses are made while an index is read, against the folder it lies
 * in, so scenes taken from another recording bring addresses that already fit.
 */
#include "services/recording/lookup/match_artifacts.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/json_spellings.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/files/recording_addresses.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/lookup/recorded_segments.hpp"

namespace tarnivel::recording {

namespace {

namespace fs = std::filesystem;
constexpr int filmed_rank = 3;  // of recorded_session_review_rank

Json nothing_recorded() {
    return Json::object({{"sceneIndexReady", false},
                         {"sceneIndexPath", nullptr},
                         {"sceneCount", 0},
                         {"runtimeDecisionEventsReady", false},
                         {"runtimeDecisionEventsPath", nullptr},
                         {"runtimeDecisionEventCount", 0},
                         {"videoReady", false},
                         {"segments", Json::array()},
                         {"coverageGaps", Json::array()}});
}

// When a recording ended, or when it began if no end was written.
std::int64_t ended_at(const Json& record) {
    return lenient_i64(present_or(record, {"finishedAtUnixMs", "startedAtUnixMs"}, {}));
}

// Of equal ones the last
const Json& best_of(const std::vector<Json>& records) {
    // Needs at least one record, as an empty list would leave nothing to point to; the caller
    // turns that case away first. The result refers into the list, which must outlive it.
    const Json* best = nullptr;
    std::pair<int, std::int64_t> best_rank;
    for (const Json& record : records) {
        // The rank counts first and the time breaks ties: rank 3 at time 100 beats rank 2 at time
        // 900.
        const std::pair rank(recorded_session_review_rank(record), ended_at(record));
        if (best && rank < best_rank) continue;
        best = &record;
        best_rank = rank;
    }
    return *best;
}

// Null when there is no such file, or nothing in it.
Json usable_path(const Json& record, std::string_view key) {
    const std::string_view path = trim(text_of(record[key]));
    return is_usable_file(path) ? Json(path) : Json();
}

// A stored path gets an address only if it resolves to a file that really lies in the session's
// folder.
std::optional<std::string> session_file_overlay_url(const fs::path& folder, const Json& stored) {
    const auto file = resolve_recording_path(folder, text_of(stored));
    if (!file || !file_within_directory(folder, *file)) return {};
    return overlay_url_for_recording_path(file->string());
}

// Erases the member when there is no address, so an old one can't stay behind.
void set_address(Json& record, const char* key, std::optional<std::string> address) {
    if (address)
        record.set(key, *address);
    else
        record.erase(key);
}

std::string_view picture_of(const Json& scene) {
    static const Keys own = {"representative_frame_path", "representativeFramePath"},
                      planned = {"representative_frame_planned_path", "representativeFramePlannedPath"};
    // The picture's own path is preferred to the planned one, in either spelling. A member that is
    // there but isn't text, such as null, is passed over and the planned path is tried.
    for (const Keys& keys : {own, planned})
        if (const Json* path = first_member(scene, keys); path && path->is_text()) return text_of(*path);
    return "";
}

// A scene whose picture is gone says so, and one whose moment isn't certain names none.
void normalize_scene(Json& scene, const fs::path& folder) {
    // The same scene seen as const, so it shows the changes made below.
    const Json& known = scene;
    // A missing flag counts as not verified.
    if (known["representative_frame_clock_verified"].as_bool() != true) {
        scene.set("representative_frame_t", nullptr);
        scene.set("representative_frame_time_status", "unknown");
    }
    const auto picture = resolve_recording_path(folder, picture_of(known));
    const bool exists = picture && is_usable_file(*picture);
    scene.set("representative_frame_exists", exists);
    if (exists) return;
    keep_only_as_planned(scene, "representative_frame_planned_path", "representative_frame_path");
    // A picture removed because its time was up is told apart from one that is simply gone.
    const Json state = present_or(known, {"retention_state", "retentionState"}, {});
    scene.set("frame_status", ascii_equal(text_of(state), "expired") ? "expired" : "missing");
}

// Stored addresses may lead to what is no longer there, so all are made anew.
void set_addresses(Json& index, const fs::path& folder) {
    if (std::as_const(index)["playback_video"].is_object()) {
        Json& video = index.member("playback_video");
        const Json& known = video;
        // Only a video that is marked ready gets an address; otherwise the stored one is taken
        // away.
        set_address(video, "url",
                    known["ready"].as_bool() == true ? session_file_overlay_url(folder, known["path"]) : std::nullopt);
    }
    if (!std::as_const(index)["scenes"].is_array()) return;
    for (Json& scene : index.member("scenes").items()) {
        if (!scene.is_object()) continue;
        // Has to come before the address, which is made from the picture path as this step leaves
        // it.
        normalize_scene(scene, folder);
        const Json& known = scene;
        set_address(scene, "representative_frame_url",
                    session_file_overlay_url(folder, known["representative_frame_path"]));
        set_address(scene, "video_url",
                    known["video_exists"].as_bool() == true ? session_file_overlay_url(folder, known["video_path"])
                                                            : std::nullopt);
    }
}

Json scenes_for_display(const Json& scene_index_path) {
    // No path gives a null index, which callers take as no scenes.
    if (scene_index_path.is_null()) return {};
    const fs::path file = text_of(scene_index_path);
    Json index = read_present_scene_index(file);
    // Paths in an index are resolved from the folder that the index lies in.
    if (!index.is_null()) set_addresses(index, file.parent_path());
    return index;
}

bool is_filmed(const Json& scene) { return scene["video_exists"].as_bool() == true; }

bool is_same_moment(const Json& scene, const Json& other) {
    const auto time = scene["game_time"].as_f64(), other_time = other["game_time"].as_f64();
    // Times of 100.2 and 100.9 are the same moment, 100 and 101 aren't. A scene without a time
    // matches nothing, not even another one without.
    return scene["type"] == other["type"] && time && other_time && std::abs(*time - *other_time) < 1;
}

// Of a match that was interrupted, each part has a film of its own, but all know every scene until then.
void take_films_of(const Json& part, Json& index) {
    const fs::path file = text_of(part["sceneIndexPath"]);
    const Json other = scenes_for_display(usable_path(part, "sceneIndexPath"));
    for (Json& scene : index.member("scenes").items()) {
        const Json& known = scene;
        const auto filmed = std::ranges::find_if(other["scenes"].items(), [&](const Json& each) {
            // A scene that has a film is left alone, so when several parts could supply one, the
            // first in the list of records wins.
            return !is_filmed(known) && is_filmed(each) && is_same_moment(known, each);
        });
        if (filmed == other["scenes"].items().end()) continue;
        // The whole scene is taken over, with its film, picture and addresses. What identifies and
        // orders it is then put back from the index, so the list of scenes still hangs together.
        Json taken = *filmed;
        for (const char* key : {"scene_id", "title", "sort_order", "recommended_rank", "retention_state"})
            taken.set(key, known[key]);
        // The path was stored for the part's own folder. It is resolved from there, because the
        // scene now stands in an index that lies elsewhere.
        if (const auto video = resolve_recording_path(file.parent_path(), text_of((*filmed)["video_path"])))
            taken.set("video_path", video->string());
        scene = std::move(taken);
    }
}

bool is_video_ready(const Json& index) {
    // The summary has the last word, even when it says false. The video's own flag counts only
    // where the summary says nothing.
    const auto of_summary = index["summary"]["video_ready"].as_bool();
    return of_summary ? *of_summary : index["playback_video"]["ready"].as_bool().value_or(false);
}

}

Json recorded_match_artifacts(const RecordedMatch& match) {
    const std::vector<Json> records = load_recording_source_index(match, recording_root_directories());
    if (records.empty()) return nothing_recorded();
    RecordedSegments all = build_session_segments(records);
    const Json& best = best_of(records);
    const Json index_path = usable_path(best, "sceneIndexPath"), notes = usable_path(best, "coachNotesPath"),
               events = usable_path(best, "runtimeDecisionEventsPath");
    Json index = scenes_for_display(index_path);
    // Compared by address, so the best record itself is skipped but another with the same content
    // isn't.
    for (const Json& record : records)
        if (&record != &best && recorded_session_review_rank(record) == filmed_rank) take_films_of(record, index);
    // An index of telemetry alone isn't reported as ready and its path is withheld, though the
    // index itself and its number of scenes are still handed on.
    const bool has_scenes = !index.is_null() && index["sessionMode"].as_text() != "telemetry_only";
    // Counted here, as is the video flag below, because the index is moved into the answer.
    const std::size_t scenes = std::as_const(index)["scenes"].items().size();
    const bool video = is_video_ready(index);
    return Json::object({{"sceneIndexReady", has_scenes},
                         {"sceneIndexPath", has_scenes ? index_path : Json()},
                         {"sceneCount", scenes},
                         {"coachNotesReady", !notes.is_null()},
                         {"coachNotesPath", notes},
                         {"runtimeDecisionEventsReady", !events.is_null()},
                         {"runtimeDecisionEventsPath", events},
                         {"runtimeDecisionEventCount", present_or(best, {"runtimeDecisionEventCount"}, 0)},
                         {"videoReady", video},
                         {"sceneIndex", std::move(index)},
                         {"segments", std::move(all.segments)},
                         {"coverageGaps", std::move(all.coverage_gaps)}});
}

}
