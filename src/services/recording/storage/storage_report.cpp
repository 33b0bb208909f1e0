/*
 * Tells how much the recordings take, what the newest ones look like, and whether the free space
 * allows a video or a snapshot. For the first, storage_policy reads the stored roots, and
 * root_entry adds up each root's sessions in a Sum that also flows into the one for the whole. For
 * the second, scan_recording_storage sorts the folders of the raw root by the time of their
 * manifest and opens documents only for those it returns. The checks of free space merely compare
 * the figure they are given with the two limits.
 */
#include "services/recording/storage/storage_report.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/clock.hpp"
#include "base/core/file_times.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/lookup/source_index.hpp"
#include "services/recording/storage/storage_failure.hpp"
#include "services/recording/storage/stored_recordings.hpp"

namespace tarnivel::recording {

namespace {

// 30 days are 2,592,000,000 ms, more than a signed 32-bit number holds, so the product has to be
// made in 64 bits.
constexpr std::uint64_t usual_days = 30, usual_age_ms = usual_days * 86'400'000;
// Bounds the entries looked at, not the recordings found, so a folder full of other things can't
// prolong the walk.
constexpr std::size_t most_entries = 2000;

struct Sum {
    StorageTotals totals;
    std::uint64_t sessions = 0;
    std::uint64_t candidates = 0;

    void add(const Sum& more) {
        totals.add(more.totals);
        sessions += more.sessions;
        candidates += more.candidates;
    }
    void write_to(Json& record) const {
        record.set("sessionCount", sessions);
        record.set("cleanupCandidateCount", candidates);
        record.set("totals", totals.to_json());
    }
};

Json root_entry(const StoredRoot& root, std::string_view active_session, std::uint64_t cutoff_ms, Sum& all) {
    Sum sum;
    Json sessions = Json::array();
    for (const StoredSession& session : root.sessions) {
        const bool active = !active_session.empty() && session.id() == active_session;
        // By age alone, and with the usual days rather than the user's. An unknown time (0) makes
        // no candidate, and clean_session may still skip one for reasons of its own.
        const bool candidate = !active && session.modified_ms && session.modified_ms < cutoff_ms;
        const StorageTotals totals = session.totals();
        sum.add({totals, 1, candidate});
        sessions.push(Json::object({{"sessionId", session.id()},
                                    {"path", session.folder.string()},
                                    {"active", active},
                                    {"lastModifiedUnixMs", session.modified_ms},
                                    {"cleanupCandidate", candidate},
                                    {"totals", totals.to_json()}}));
    }
    std::error_code none;
    // Of the files that lie loose in the root, only the index is counted. It belongs to no
    // session, so a root's totals can exceed the sum of its sessions. Must happen before the sum
    // is added to the whole.
    if (const auto size = fs::file_size(root.folder / source_index_name, none); !none)
        sum.totals.add(source_index_name, size);
    all.add(sum);
    Json entry =
        Json::object({{"root", root.folder.string()}, {"exists", root.exists}, {"sessions", std::move(sessions)}});
    sum.write_to(entry);
    return entry;
}

// The first root that gives an answer speaks for all. Free space isn't added up, since roots on
// the same disk would count it twice.
std::optional<std::uint64_t> free_bytes(const std::vector<StoredRoot>& roots) {
    for (const StoredRoot& root : roots)
        if (const auto free = available_disk_space(root.folder)) return free;
    return {};
}

Json storage_policy(std::string_view active_session) {
    const std::uint64_t now = system_clock().unix_ms_u64();
    const std::vector<StoredRoot> roots = read_stored_roots();
    Sum all;
    Json entries = Json::array();
    // The subtraction stops at 0 instead of wrapping round when the clock stands less than 30 days
    // after 1970; a cutoff of 0 then makes no session a candidate.
    for (const StoredRoot& root : roots)
        entries.push(root_entry(root, active_session, now - std::min(now, usual_age_ms), all));
    Json policy = Json::object({{"success", true},
                                {"schemaVersion", "tarnivel_recording_storage_v1"},
                                {"retentionDaysDefault", usual_days},
                                {"maxBytesDefault", 20ull << 30},
                                {"minimumFreeBytesForPlaybackVideo", video_start_free_bytes},
                                {"runtimeStopFreeBytesForPlaybackVideo", video_stop_free_bytes},
                                {"availableFreeBytes", free_bytes(roots)},
                                {"totalBytes", all.totals.bytes},
                                {"totalFiles", all.totals.files},
                                {"roots", std::move(entries)}});
    all.write_to(policy);
    return policy;
}

struct ManifestTime {
    fs::path folder;
    fs::file_time_type time;
};

std::optional<std::vector<ManifestTime>> newest_manifests(const fs::path& root) {
    std::vector<ManifestTime> found;
    std::error_code error;
    std::size_t examined = 0;
    fs::directory_iterator entry(root, error);
    // Only a root that can't be opened gives no result. An error further on ends the walk, and
    // what was found until then is still returned.
    if (error) return {};
    for (const fs::directory_iterator end; !error && entry != end && examined < most_entries; entry.increment(error)) {
        // Counted before the manifest is looked for, so entries without one use up the limit too.
        // The order of a directory is unspecified: beyond 2000 entries, "newest" means the newest
        // of those examined.
        examined += 1;
        // An error code of its own, because a folder without a manifest must not end the loop,
        // which watches the other one.
        std::error_code none;
        const auto time = fs::last_write_time(entry->path() / session_files::manifest, none);
        if (!none) found.push_back({entry->path(), time});
    }
    std::ranges::stable_sort(found, std::greater{}, &ManifestTime::time);
    return found;
}

Json short_video(const Json& video) {
    Json record = Json::object();
    // A fixed choice of fields: what a manifest newly carries doesn't show up until it is named
    // here. Absent ones are left out rather than set to null.
    for (const char* key : {"ready",
                            "status",
                            "reason",
                            "failure_reason",
                            "fallback_reason",
                            "capture_backend",
                            "source",
                            "encoder_profile",
                            "fragmented",
                            "frame_count",
                            "dropped_frames",
                            "width",
                            "height",
                            "fps",
                            "audio",
                            "audio_backend",
                            "coverage_gap_count",
                            "start_game_time",
                            "end_game_time",
                            "started_at_unix_ms",
                            "finished_at_unix_ms"})
        if (const Json* value = video.find(key)) record.set(key, *value);
    if (video["capture_diagnostic"].is_object()) record.set("capture_diagnostic", video["capture_diagnostic"]);
    return record;
}

Json short_recording(const ManifestTime& recording) {
    const Json manifest = read_json(recording.folder / session_files::manifest).value_or(Json());
    const fs::path video = recording.folder / session_files::scenes / playback_file_name;
    // Whether the video's size could be read is asked again while the record is built, so the
    // check for the scene index must not write to the same code.
    std::error_code no_video, none;
    const std::uint64_t video_bytes = fs::file_size(video, no_video);
    const std::uint64_t modified = unix_ms_of(recording.time);
    Json record =
        Json::object({{"session", recording.folder.filename().string()},
                      {"manifestModifiedUnixMs", modified ? Json(modified) : Json()},
                      {"playbackVideo", short_video(manifest["playbackVideo"])},
                      {"playbackFileBytes", no_video ? Json() : Json(video_bytes)},
                      {"sceneIndexExists", fs::is_regular_file(recording.folder / session_files::scene_index, none)}});
    // Set without asking whether the manifest has them, unlike the fields of the video.
    for (const char* key : {"gameId", "queueId", "status", "lifecycleStatus", "stopReason", "sceneCount"})
        record.set(key, manifest[key]);
    return record;
}

}

// One exception anywhere in the walk costs the whole report, not just the part of one root;
// "success" tells the two outcomes apart.
Json build_recording_storage_policy(std::string_view active_session) {
    return or_storage_failure("storage_stats", "recording: storage stats worker failed",
                              [&] { return storage_policy(active_session); })
        .value_or(Json::object({{"success", false}, {"reason", "storage_stats_worker_failed"}}));
}

Json scan_recording_storage(std::size_t limit) {
    const auto missing = [](const char* reason) { return Json::object({{"available", false}, {"reason", reason}}); };
    const auto root = recording_raw_root();
    if (!root) return missing("raw_root_unavailable");
    const auto recordings = newest_manifests(*root);
    if (!recordings) return missing("raw_root_unreadable");
    Json recent = Json::array();
    // With a limit of 5 and 3 recordings, 3 are described; with a limit of 0 none, while
    // "sessionCount" still gives the number found.
    for (std::size_t i = 0; i < std::min(limit, recordings->size()); ++i)
        recent.push(short_recording((*recordings)[i]));
    return Json::object({{"available", true}, {"sessionCount", recordings->size()}, {"recent", std::move(recent)}});
}

// Space that couldn't be measured counts as too little.
bool free_space_allows_playback_video(std::optional<std::uint64_t> free_bytes) {
    return free_bytes && *free_bytes >= video_start_free_bytes;
}

bool disk_space_allows_scene_snapshot(const PlaybackVideoState& video, std::optional<std::uint64_t> free_bytes) {
    // Once a video was refused or stopped for want of space, its reason rules out snapshots too,
    // whatever is free now. The first text ends in a colon because more may follow it, hence the
    // comparison of beginnings.
    for (const char* full : {"insufficient_disk_space:", "stopped_low_disk_space", "stopped_disk_space_probe_failed"})
        if (video.reason.starts_with(full)) return false;
    // With 3 GiB free a snapshot is allowed while a video is active, where the limit is 1 GiB, but
    // not otherwise, where it is 5 GiB.
    return free_bytes &&
           *free_bytes >= (is_video_status_active(video.status) ? video_stop_free_bytes : video_start_free_bytes);
}

}
