/*
 * Finds the recording that shows the most of the asked game time and plans which of its frames to
 * look at. prepare_visual_scan_window() takes each session through prove_video(), which checks
 * manifest, file, clock and hash, then has source_of() write a record for what the clock covers.
 * Sessions that can't be used leave a reason, and the reasons are returned only if no session
 * shows anything. Digests are shared between calls through proved_files. Game time is in
 * milliseconds and media time in seconds; the calibrated intervals join the two.
 */
#include "services/recording/catalog/visual_window.hpp"
#include <algorithm>
#include <deque>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "services/recording/documents/record_time.hpp"
#include "services/recording/files/recording_addresses.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/research/review_evidence.hpp"
#include "services/recording/video/video_clock.hpp"

namespace tarnivel::recording {

namespace {

struct Sampling {
    std::uint64_t most_frames, step_ms;
};
// A query's own limit can lower the number of frames but not raise it: an overview that asks for
// 1000 still gets at most 256.
Sampling sampling_of(const ResearchRequest::Query& query) {
    const Sampling usual = query.is_overview() ? Sampling{256, 15'000} : Sampling{32, 1000};
    return {std::min(usual.most_frames, query.limit.value_or(usual.most_frames)), usual.step_ms};
}

// Reading a whole video takes seconds, so it is proved once for each state of its file.
struct ProvedFile {
    FileState state;
    std::string sha256;
};
// Shared by all calls, the oldest entry first. An entry answers only for an equal file state, so a
// file whose state has changed is hashed anew.
Guarded<std::deque<ProvedFile>> proved_files;

// Hashes in blocks of 256 KiB unless the state is already known. The state is taken before the
// first read and compared after the last, and the digest is kept only if both agree.
Result<std::string> file_digest(const Scope& scope, const fs::path& file) {
    constexpr std::size_t most_known = 16, block = 1 << 18;
    auto reader = FileReader::open(file);
    const auto state = reader ? reader->state() : std::unexpected(reader.error());
    if (!state) return fail("visual_recording_unreadable");
    {
        // The lock ends with this block, so nobody waits while another caller hashes. Two callers
        // may therefore hash the same new file at once.
        const auto known = proved_files.lock();
        const auto found = std::ranges::find(*known, *state, &ProvedFile::state);
        if (found != known->end()) return found->sha256;
    }
    Hasher hasher(Digest::sha256);
    std::string buffer(block, '\0');
    while (true) {
        // Asked before each block, so a stopped scope is noticed after one read and not after the
        // whole video.
        TRY(scope.check());
        const auto count = reader->read(buffer.data(), buffer.size());
        if (!count) return fail("visual_recording_unreadable");
        if (*count == 0) break;
        hasher.add({buffer.data(), *count});
    }
    // Opened again by its path, so the state compared is that of whatever file bears the name now.
    const auto after = FileReader::open(file);
    if (!after || after->state().value_or(FileState()) != *state) return fail("visual_recording_changed");
    std::string sha256 = to_hex(hasher.finish());
    const auto known = proved_files.lock();
    known->push_back({*state, sha256});
    if (known->size() > most_known) known->pop_front();
    return sha256;
}

struct Video {
    fs::path file;
    std::string sha256;
    std::vector<CalibratedInterval> clock;
};

// Or why the recording can't show anything
Result<Video> prove_video(const Scope& scope, const RecordedSession& session) {
    // The checks go from cheap to dear: the manifest first, then the file's structure and clock,
    // and the hash of the whole file last. The first that fails gives the reason, so moving one
    // changes what is reported.
    const Json &manifest = session.manifest, &video = manifest["playbackVideo"];
    if (session.binding != "recorded_account") return fail("visual_account_provenance_missing");
    if (text_of(manifest["status"]) != "finished") return fail("visual_recording_not_finalized");
    if (!video.is_object()) return fail("visual_recording_missing");
    const bool shows_the_game = one_of(text_of(video["source"]), {"windows_graphics_capture_game_window",
                                                                  "windows_graphics_capture_game_window_compat"});
    if (text_of(video["status"]) != "ready" || !shows_the_game || u64_or_digits(video["frame_count"]).value_or(0) == 0)
        return fail("visual_capture_not_verified");
    const fs::path file = session.folder / session_files::scenes / playback_file_name;
    if (!file_within_directory(session.folder, file))
        return fail(manifest["storageCleanup"]["videoRemoved"].as_bool() == true ? "visual_recording_expired"
                                                                                 : "visual_recording_missing");
    // Without 64 hex digits there is nothing to compare the file with, so it is refused before any
    // of it is read.
    const std::string_view expected = text_of(manifest["researchVisualIntegrity"]["file_sha256"]);
    if (expected.size() != 64 || !from_hex(expected)) return fail("visual_recording_integrity_missing");
    const auto summary = recorder::validate_playback_mp4(file);
    if (!summary) return fail("visual_mp4_invalid");
    if (!manifest.contains("researchVisualClock")) return fail("visual_clock_mapping_missing");
    // The clock is held against the length found in the MP4 itself.
    auto clock = TRY(verify_visual_clock_record(manifest["researchVisualClock"], summary->duration_seconds));
    std::string sha256 = TRY(file_digest(scope, file));
    if (sha256 != expected) return fail("visual_recording_hash_mismatch");
    return Video{file, std::move(sha256), std::move(clock)};
}

// What of the asked time a stretch of the video shows
struct Shown {
    std::uint64_t start_ms, end_ms;
    // Points into Video::clock, so the video has to outlive its parts.
    const CalibratedInterval* clock;
};

// Cuts each calibrated interval to the asked time and drops what comes out empty. An interval from
// 0 to 600000, asked for 590000 to 620000, gives 590000 to 600000.
std::vector<Shown> shown_parts(const Video& video, const ResearchRequest::Query& query) {
    std::vector<Shown> parts;
    for (const CalibratedInterval& clock : video.clock) {
        const Shown part{std::max(clock.game_start_ms, query.start_ms), std::min(clock.game_end_ms, query.end_ms),
                         &clock};
        if (part.start_ms < part.end_ms) parts.push_back(part);
    }
    return parts;
}

std::uint64_t total_of(std::span<const Shown> parts) {
    std::uint64_t total = 0;
    for (const Shown& part : parts) total += part.end_ms - part.start_ms;
    return total;
}

// Media time is interpolated along the interval: if game time 60000 to 120000 lies at 10 to 70
// seconds, 90000 is half way and gives 40 seconds. The part is never empty and lies inside its
// interval, so the divisor is above zero.
Json frame_at(const Shown& part, std::uint64_t game_ms, std::string_view id) {
    const CalibratedInterval& clock = *part.clock;
    const double passed = static_cast<double>(game_ms - clock.game_start_ms) /
                          static_cast<double>(clock.game_end_ms - clock.game_start_ms);
    return Json::object(
        {{"frame_id", id},
         {"game_time_ms", game_ms},
         {"media_time_sec", clock.media_start_sec + (clock.media_end_sec - clock.media_start_sec) * passed},
         {"uncertainty_ms", clock.uncertainty_ms},
         {"capture_segment", clock.capture_segment}});
}

// Evenly over all that is shown, so none lies in a gap.
Json frame_plan(const ResearchRequest::Query& query, std::span<const Shown> parts) {
    constexpr std::size_t id_length = 24;
    Json frames = Json::array();
    const std::uint64_t total = total_of(parts);
    if (total == 0) return frames;
    const auto [most, step] = sampling_of(query);
    // One frame for each full step and one more, up to the limit: an overview of 30 minutes gets
    // 1800000 / 15000 + 1 = 121.
    const std::uint64_t count = std::min(most, total / step + 1);
    std::uint64_t before = 0;  // the part's place in the total
    auto part = parts.begin();
    for (std::uint64_t i = 0; i < count; ++i) {
        // Using total - 1 keeps the last frame inside, as ends are exclusive. A window of 10000 ms
        // gets 11 frames at 0, 999, 1999 and so on to 9999. A single frame goes to the middle,
        // which also avoids dividing by zero.
        const std::uint64_t offset = count == 1 ? total / 2 : i * (total - 1) / (count - 1);
        // Offsets never fall, so the part only moves forward, and as each is below the total it
        // can't pass the last part. With parts 0 to 4000 and 10000 to 16000, offset 4999 becomes
        // game time 10999.
        for (; offset - before >= part->end_ms - part->start_ms; ++part) before += part->end_ms - part->start_ms;
        // Made of the query's id and the frame's number alone, so asking again gives the same ids.
        const std::string id = "frame:" + sha256_hex(fmt::format("{}:{}", query.id, i)).substr(0, id_length);
        frames.push(frame_at(*part, part->start_ms + offset - before, id));
    }
    return frames;
}

// The whole shape of an answer, filled in as a refusal. source_of() overwrites the members that a
// found video changes.
Json source_record(const ResearchRequest& request, Json unknowns) {
    return Json::object({{"schema_version", "review_visual_source_v1"},
                         {"game", request.told_game_id},
                         {"accountKey", request.account},
                         {"query_id", request.query.id},
                         {"status", "unavailable"},
                         {"source_id", nullptr},
                         {"source_kind", "player_recording"},
                         {"file_url", nullptr},
                         {"file_sha256", nullptr},
                         {"coverage_intervals", Json::array()},
                         {"frame_plan", Json::array()},
                         {"unknowns", std::move(unknowns)}});
}

Json limits_of_a_scan(const RecordedSession& session, const ResearchRequest::Query& query) {
    const Json& known = session.manifest["researchVisualClock"]["unknowns"];
    Json limits = known.is_array() ? known : Json::array();
    if (query.is_overview()) limits.push("sparse_scan_does_not_prove_action_absence");
    limits.push("decoder_must_report_actual_presented_media_time");
    return limits;
}

struct Source {
    Json record;
    std::uint64_t covered_ms = 0;
};

Result<Source> source_of(const RecordedSession& session, const Video& video, const ResearchRequest& request) {
    constexpr std::size_t digest_length = 20;
    const ResearchRequest::Query& query = request.query;
    const std::vector<Shown> parts = shown_parts(video, query);
    const std::uint64_t covered = total_of(parts);
    const auto url = overlay_url_for_recording_path(video.file.string());
    if (!url) return fail("visual_managed_url_unavailable");
    Json record = source_record(request, limits_of_a_scan(session, query));
    // The caller has already found a part that isn't empty, so end_ms lies after start_ms and the
    // subtraction can't wrap.
    record.set("status", covered < query.end_ms - query.start_ms ? "partial" : "available");
    record.set("source_id", fmt::format("player:{}:{}", session.id(request), video.sha256.substr(0, digest_length)));
    record.set("file_url", *url);
    record.set("file_sha256", video.sha256);
    // These are all the intervals of the recording, not cut to the asked time; covered_duration_ms
    // is what counts within it.
    record.set("coverage_intervals", session.manifest["researchVisualClock"]["coverage_intervals"]);
    record.set("frame_plan", frame_plan(query, parts));
    record.set("view_mode", "player_recorded_window");
    record.set("visibility_claim", "recorded_pixels_only");
    record.set("sparse_observation_policy", "unobserved_intervals_are_unknown");
    record.set("covered_duration_ms", covered);
    return Source{std::move(record), covered};
}

}

Result<Json> prepare_visual_scan_window(const Scope& scope, const ResearchRequest& request) {
    if (!one_of(request.query.kind, {"visual_overview", "visual_window"})) return fail("review_visual_query_invalid");
    Source best;
    Json refusals = Json::array();
    for (const RecordedSession& session : TRY(find_research_sessions(request))) {
        const auto video = prove_video(scope, session);
        // A stopped scope also comes out of prove_video() as an error. Checking here ends the
        // call, so that it isn't listed as a refusal of this recording.
        TRY(scope.check());
        if (!video) {
            refusals.push(video.error().cause());
            continue;
        }
        if (shown_parts(*video, request.query).empty()) {
            refusals.push("visual_requested_window_uncovered");
            continue;
        }
        Source source = TRY(source_of(session, *video, request));
        // Only a longer coverage replaces the best, so of equal ones the session found first
        // stays.
        if (source.covered_ms > best.covered_ms) best = std::move(source);
    }
    if (best.covered_ms > 0) return std::move(best.record);
    if (std::as_const(refusals).empty()) refusals.push("recording_missing_or_account_unverified");
    return source_record(request, std::move(refusals));
}

}
