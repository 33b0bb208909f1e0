/*
 * Picks the next finished recording whose video can fill gaps in what is known of the minimap, and
 * writes the job that tells a separate worker what to read. Folders first pass a look at their
 * name and manifest; the sorted survivors are then examined one by one, through index entry,
 * video, clock, champions and missing ranges, until one yields a job. A folder that yields none
 * goes into the caller's skip set, which has to be handed in again at the next call to spare the
 * same work.
 */
#include "services/recording/minimap/backfill_job.hpp"
#include <cmath>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/minimap/backfill_ranges.hpp"
#include "services/recording/minimap/backfill_results.hpp"
#include "services/recording/minimap/review_track.hpp"
#include "services/recording/minimap/session_lines.hpp"
#include "services/recording/replay/session_records.hpp"
#include "services/recording/video/video_clock.hpp"
#include "services/settings/account_identity.hpp"
#include "services/sidecar/match_context.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::size_t most_samples = 4096;

// In the order in which they are looked at
struct Candidate {
    std::int64_t game_id = 0;
    fs::path folder;
    std::string account;
    // Compares in member order, so the std::set of candidates runs from the lowest game id
    // upwards, with folder and account settling ties.
    auto operator<=>(const Candidate&) const = default;
};

// "game_4711_b" loses its prefix and is parsed up to the next underscore, which gives 4711.
// Without a second underscore find returns npos and the whole rest is parsed.
std::optional<std::int64_t> game_id_in(std::string_view folder_name) {
    constexpr std::string_view prefix = "game_";
    if (!folder_name.starts_with(prefix)) return {};
    folder_name.remove_prefix(prefix.size());
    return parse_i64(folder_name.substr(0, folder_name.find('_')));
}

std::optional<Candidate> candidate_in(const fs::path& root, const fs::path& folder, std::string_view user_scope) {
    const auto game_id = game_id_in(folder.filename().string());
    const fs::path file = folder / session_files::manifest;
    if (!game_id || !directory_within_root(root, folder) || !file_within_directory(root, file)) return {};
    // An unreadable manifest becomes a null document, which then fails the status comparison and
    // needs no branch of its own.
    const Json manifest = read_json(file).value_or(Json());
    const std::string_view account = text_of(manifest["accountKey"]);
    if (manifest["status"].as_text() != "finished" || manifest["userScopeKey"].as_text() != user_scope ||
        !account.starts_with("riot:") || account == settings::unbound_account)
        return {};
    // account is a view into the local manifest, so the candidate takes a copy that outlives it.
    return Candidate{*game_id, folder, std::string(account)};
}

std::set<Candidate> find_candidates(const BackfillSearch& search, const std::set<fs::path>& skipped) {
    std::set<Candidate> candidates;
    for (const fs::path& root : search.roots) {
        std::error_code error;
        // The resolved path serves only the question of the drive. Folders keep the spelling of
        // the configured root, so that they match the entries of the skip set, which are compared
        // as plain paths.
        const fs::path real_root = fs::canonical(root, error);
        if (error || search.is_on_system_drive(real_root)) continue;
        // With an error code the iterator does not throw on file system errors: one ends the
        // listing of this root, keeps what was found so far and lets the next root have its turn.
        for (fs::directory_iterator entry(root, error), end; !error && entry != end; entry.increment(error))
            if (!skipped.contains(entry->path()))
                if (auto candidate = candidate_in(root, entry->path(), search.user_scope))
                    candidates.insert(*std::move(candidate));
    }
    return candidates;
}

// The index's entry for this very folder; null when it has none.
Json entry_of(const Candidate& candidate, const BackfillSearch& search) {
    for (Json& entry :
         load_recording_source_index({candidate.game_id, candidate.account, search.user_scope}, search.roots)) {
        std::error_code error;
        // Asks the file system whether both are the same directory, since the index may spell the
        // path differently. A folder that cannot be examined counts as no match.
        if (fs::equivalent(session_directory_of_entry(entry), candidate.folder, error) && !error)
            return std::move(entry);
    }
    return {};
}

struct PlaybackVideo {
    fs::path file;
    double duration_seconds = 0;
};
// Each flag has to be present with its expected value: a missing ai_eligible reads as no value,
// which differs from false and so rejects the video just as true does. The duration comes from
// checking the file, not from the manifest.
std::optional<PlaybackVideo> playback_video(const Json& manifest, const fs::path& folder) {
    const Json& video = manifest["playbackVideo"];
    if (manifest["status"].as_text() != "finished" || video["ready"].as_bool() != true ||
        video["purpose"].as_text() != "user_playback_only" || video["ai_eligible"].as_bool() != false)
        return {};
    const auto file = resolve_recording_path(folder, text_of(video["path"]));
    if (!file || !file_within_directory(folder, *file)) return {};
    const auto checked = recorder::validate_playback_mp4(*file);
    return checked ? std::optional(PlaybackVideo{*file, checked->duration_seconds}) : std::nullopt;
}

// The stretches of the match that the video shows, one after the other
Json clock_segments_of(const Json& manifest, double duration) {
    Json pieces = Json::array();
    const Json segments = build_video_clock_segments(manifest["researchVisualClock"], duration);
    for (const Json& segment : segments.items())
        for (const Json& piece : segment["clockSegments"].items()) pieces.push(piece);
    return pieces;
}

// Spans from the start of the first piece to the end of the last, so the pieces must be in the
// order of time, and holes between them count as part of the window.
std::optional<GameRange> window_of(const Json& clock) {
    constexpr std::int64_t longest_match_ms = 7'200'000;
    if (clock.empty()) return {};
    const auto start = clock[0]["startSec"].as_f64(), end = clock[clock.size() - 1]["endSec"].as_f64();
    if (!start || !end) return {};
    // Rounds inwards, so that the window never claims a millisecond the video does not show:
    // 12.3456 s to 1800.9876 s becomes 12346 to 1800987.
    const GameRange window{rounded_i64(std::ceil(*start * 1000)), rounded_i64(std::floor(*end * 1000))};
    const bool fits = window.start_ms <= window.end_ms && window.end_ms <= longest_match_ms;
    return fits ? std::optional(window) : std::nullopt;
}

// The worker tells icons apart by the champions of the match, so it needs all of them.
Json backfill_champions(std::span<const Json> samples, std::int64_t game_id) {
    // The first sample with a full roster settles it; samples from another map or with an
    // incomplete roster are passed over.
    for (const Json& sample : samples) {
        const Json& snapshot = sample["allGameData"];
        if (snapshot_map_id(snapshot) != summoners_rift) continue;
        const Json match = sidecar::build_match_context_candidate({snapshot, 0, game_id});
        if (sidecar::has_full_champion_roster(match)) return match["champions"];
    }
    return {};
}

// What the worker needs to know; null when the recording is no use to it, or needs nothing.
Json describe_job(const Candidate& candidate, const BackfillSearch& search) {
    // A result that can already be read for this game ends the matter here, before the video is
    // checked and the samples are loaded.
    const Json entry = entry_of(candidate, search);
    if (entry.is_null() || session_backfill_completion(entry, candidate.game_id)) return {};
    const Json manifest = read_json(candidate.folder / session_files::manifest).value_or(Json());
    const auto video = playback_video(manifest, candidate.folder);
    if (!video) return {};
    Json clock = clock_segments_of(manifest, video->duration_seconds);
    const auto window = window_of(clock);
    if (!window) return {};

    // Only this one entry is handed over, here and for the track below, so what other recordings
    // of the same match saw does not count as seen.
    const std::vector<Json> samples =
        recording_session_sources({&entry, 1}, {"liveClientSamplesPath", candidate.game_id, most_samples});
    Json champions = backfill_champions(samples, candidate.game_id);
    if (champions.is_null()) return {};
    const Json track = build_review_minimap_track(static_cast<std::uint64_t>(candidate.game_id), {&entry, 1});
    Json missing = Json::array();
    for (const GameRange& range :
         minimap_missing_ranges(backfill_sample_times(samples, *window), backfill_track_frame_times(track), *window))
        missing.push(Json::array({range.start_ms, range.end_ms}));

    std::error_code error;
    const std::uintmax_t size = fs::file_size(video->file, error);
    const std::string path = video->file.string(), runtime = search.worker.parent_path().string();
    // Without a missing range there is nothing to search for. The paths go into JSON text, so one
    // that is not UTF-8 makes the recording unsuitable, as does a video whose size cannot be read.
    if (missing.empty() || error || !is_utf8(path) || !is_utf8(runtime)) return {};
    return Json::object({{"schemaVersion", "minimap_backfill_job_v1"},
                         {"gameId", candidate.game_id},
                         {"videoPath", path},
                         {"videoBytes", size},
                         {"runtimeRoot", runtime},
                         {"champions", std::move(champions)},
                         {"clock", std::move(clock)},
                         {"missingRangesMs", std::move(missing)}});
}

}

std::optional<MinimapBackfillJob> prepare_minimap_backfill_job(const Scope& scope, const BackfillSearch& search,
                                                               std::set<fs::path>& skipped) {
    for (const Candidate& candidate : find_candidates(search, skipped)) {
        // Leaving here does not put the folder into the skip set, so it is looked at again next
        // time.
        if (!scope.check()) return {};  // each takes a moment, and the program may be ending
        const Json job = describe_job(candidate, search);
        const fs::path file = candidate.folder / session_files::minimap_backfill_job;
        if (!job.is_null() && write_late_recording_json(file, job)) return MinimapBackfillJob{candidate.game_id, file};
        // Also reached when the job was made but could not be written. The folder of a job that is
        // returned is not skipped here; the caller adds it if the worker fails.
        skipped.insert(candidate.folder);
    }
    return {};
}

}
