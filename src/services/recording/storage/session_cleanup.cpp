/*
 * Deletes bulky files of one stored recording and writes down that it did. clean_session first
 * passes a row of gates (path, use, age, readable scene index), each of which ends in a report
 * with its reason and leaves the disk alone. After them protected_files gathers the names that
 * protected scenes refer to, remove_bulk goes through the session's list of files, and
 * note_cleanup gets the documents. The list is shortened in a dry run too, so that a caller who
 * adds up sizes afterwards sees the same numbers as after a real run.
 */
#include "services/recording/storage/session_cleanup.hpp"
#include <algorithm>
#include <set>
#include "base/core/atomic_file.hpp"
#include "base/core/file_removal.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/lookup/open_recordings.hpp"
#include "services/recording/replay/official_archive.hpp"
#include "services/recording/session/recording_session.hpp"
#include "services/recording/storage/cleaned_documents.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
constexpr std::uint64_t recent_ms = 86'400'000;
constexpr std::string_view native_minimap = "minimap_native_v1.";  // its pictures and their index

using Names = std::set<std::string, std::less<>>;

// A file that is missing or can't be read gives an empty Json. For the manifest that means "not
// finished", for the scene index that the recording is skipped.
Json document_of(const StoredSession& session, std::string_view name) {
    const fs::path file = session.folder / name;
    if (!file_within_directory(session.folder, file)) return {};
    return read_json(file).value_or(Json());
}

bool is_finished(const Json& manifest) {
    const Json* status = first_member(manifest, {"lifecycleStatus", "status"});
    return status && status->as_text() == "finished";
}

// Who is using the recording; empty when nobody is.
std::string_view active_source(const StoredSession& session, const CleanupRules& rules) {
    if (!rules.spared_session.empty() && session.id() == rules.spared_session) return "runtime";
    if (is_recording_open(session.folder)) return "pending_video_finalizer";
    // Within 24 hours of the last change a recording without a finished manifest may still be in
    // the making. Later the manifest no longer matters, otherwise a recording that broke off could
    // never be cleaned.
    const bool recent = session.modified_ms && session.modified_ms + recent_ms >= rules.now_ms;
    if (recent && (official_archive_fetch_in_flight(session.folder) ||
                   !is_finished(document_of(session, session_files::manifest))))
        return "recent_manifest_or_creation";
    return "";
}

// Each scene must be an object, because one that can't be read might be protected without anybody
// noticing. An empty array passes: then there is nothing to protect.
bool has_usable_scenes(const Json& scene_index) {
    return scene_index["scenes"].is_array() && std::ranges::all_of(scene_index["scenes"].items(), &Json::is_object);
}

// The file's name as the list of files has it; empty for what lies elsewhere.
std::string name_within(const fs::path& folder, std::string_view stored) {
    const auto path = resolve_recording_path(folder, stored);
    if (!path) return "";
    // Names are compared as text, so this must yield the form that read_files writes: in the
    // folder /r/s1 the path /r/s1/scenes/a.mp4 becomes scenes/a.mp4.
    if (lies_within(*path, folder)) return path->lexically_normal().lexically_relative(folder).generic_string();
    // The whole path may have been written down by another way to the same place.
    std::error_code error;
    // Both sides are resolved, since a resolved path seldom begins with an unresolved folder.
    const fs::path real_folder = fs::weakly_canonical(folder, error), real = fs::weakly_canonical(*path, error);
    return lies_within(real, real_folder) ? real.lexically_relative(real_folder).generic_string() : "";
}

std::string retention_state(const Json& scene) {
    const Json* state = first_member(scene, {"retention_state", "retentionState"});
    return state ? ascii_lower(trim(text_of(*state))) : "";
}

// The video of the whole match is there to be watched: that a scene in it is recommended doesn't keep it, only the
// player does.
bool is_only_for_watching(const Json& scene) {
    const Json* purpose = first_member(scene, {"video_purpose", "videoPurpose"});
    return purpose && ascii_equal(text_of(*purpose), "user_playback_only") && retention_state(scene) != "user_kept";
}

Names protected_files(const fs::path& folder, const Json& scene_index) {
    Names kept;
    for (const Json& scene : scene_index["scenes"].items()) {
        if (!scene_is_protected(scene)) continue;
        // A scene that has no place in the video still names it as planned.
        const std::string watched =
            is_only_for_watching(scene) ? name_within(folder, json_first_string(scene, scene_video_keys)) : "";
        // A scene may name both an actual and a planned file, so each key is looked at. The
        // watched video is left out under whichever key it stands, but another protected scene
        // that names it still puts it into the set.
        for (const Keys& keys : {scene_frame_keys, scene_video_keys})
            for (const std::string_view key : keys)
                if (std::string name = name_within(folder, text_of(scene[key])); !name.empty() && name != watched)
                    kept.insert(std::move(name));
    }
    return kept;
}

// The slash must follow directly: "a/b" lies in "a", while "ab/c" and "a" itself don't.
bool lies_in(std::string_view name, std::string_view folder) {
    return name.starts_with(folder) && name.substr(folder.size()).starts_with('/');
}

bool is_bulky(std::string_view name, const Names& kept, bool include_telemetry) {
    if (lies_in(name, session_files::scene_frames)) return true;
    if (lies_in(name, session_files::scenes)) return !kept.contains(name);
    return include_telemetry &&
           (one_of(name, {session_files::samples, session_files::minimap_track, session_files::life}) ||
            name.starts_with(native_minimap));
}

bool remove_session_file(const fs::path& folder, std::string_view name) {
    return file_within_directory(folder, folder / name) && remove_regular_file(folder / name).files > 0;
}

StorageTotals remove_bulk(StoredSession& session, const Names& kept, const CleanupRules& rules) {
    StorageTotals removed, stuck;
    // The predicate does the deleting; erase_if asks it exactly once for each file. What couldn't
    // be deleted stays in the list, so that later sums still count it. In a dry run everything
    // bulky counts as gone, and nothing gets stuck.
    std::erase_if(session.files, [&](const StoredFile& file) {
        if (!is_bulky(file.name, kept, rules.include_telemetry)) return false;
        const bool goes = rules.dry_run || remove_session_file(session.folder, file.name);
        (goes ? removed : stuck).add(file.name, file.bytes);
        return goes;
    });
    if (stuck.files)
        log::warn(target, "recording: clean-up could not delete files",
                  {{"session_id", session.id()}, {"files", stuck.files}, {"bytes", stuck.bytes}});
    // Only a real deletion can have left folders empty.
    if (!rules.dry_run && removed.files)
        for (const std::string_view folder : {session_files::scene_frames, session_files::scenes})
            prune_empty_directories(session.folder, session.folder / folder);
    return removed;
}

SessionCleanup skipped(const StoredSession& session, std::string_view reason) {
    return {{},
            reason,
            Json::object({{"sessionId", session.id()},
                          {"path", session.folder.string()},
                          {"cleaned", false},
                          {"removed", StorageTotals().to_json()},
                          {"skippedReason", reason}})};
}

}

bool scene_is_protected(const Json& scene) {
    if (one_of(retention_state(scene), {"recommended", "user_kept"})) return true;
    const Json* rank = first_member(scene, {"recommended_rank", "recommendedRank"});
    // The rank's value doesn't matter, so 0 protects as well; an explicit null is the same as no
    // rank.
    return rank && !rank->is_null();
}

SessionCleanup clean_session(StoredSession& session, const CleanupRules& rules) {
    // Comes first, because everything after it reads or deletes below this folder.
    if (!directory_within_root(session.root, session.folder)) return skipped(session, "unsafe_session_path");
    if (const auto source = active_source(session, rules); !source.empty()) {
        SessionCleanup active = skipped(session, "active_session");
        active.report.set("activeSource", source);
        active.report.set("lastModifiedUnixMs", session.modified_ms);
        return active;
    }
    // Zero means that no time could be read; a recording of unknown age is left alone. With
    // older_than_ms = 1000 a recording last changed at 999 goes on, one at 1000 is skipped.
    if (!session.modified_ms || session.modified_ms >= rules.older_than_ms) {
        SessionCleanup young = skipped(session, "within_retention_window");
        young.report.set("lastModifiedUnixMs", session.modified_ms);
        return young;
    }
    Json scene_index = document_of(session, session_files::scene_index);
    if (!has_usable_scenes(scene_index)) return skipped(session, "scene_index_unavailable");

    // Has to be gathered before anything is deleted. The set holds its own copies of the names, so
    // the scene index may be moved away further down.
    const Names kept = protected_files(session.folder, scene_index);
    const StorageTotals removed = remove_bulk(session, kept, rules);
    if (!rules.dry_run) {
        // Also called when nothing was removed, with the flag telling so. A failure here is only
        // logged: the files are gone by then, and the result must still report them.
        const auto noted =
            note_cleanup(session, {document_of(session, session_files::manifest), std::move(scene_index)},
                         {rules.now_ms, removed.files > 0});
        if (!noted)
            log::warn(target, "recording: documents don't tell of the clean-up yet",
                      {{"session_id", session.id()}, {"error", noted.error().text()}});
    }
    // In a dry run "cleaned" is true as soon as something would go, so it has to be read together
    // with "dryRun". "keptProtectedSceneAssets" counts names that scenes refer to, which are not
    // compared with the list of files.
    return {removed, "",
            Json::object({{"sessionId", session.id()},
                          {"path", session.folder.string()},
                          {"cleaned", removed.files > 0},
                          {"removed", removed.to_json()},
                          {"dryRun", rules.dry_run},
                          {"lastModifiedUnixMs", session.modified_ms},
                          {"keptProtectedSceneAssets", kept.size()}})};
}

}
