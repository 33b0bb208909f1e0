/*
 * Builds the account of a match that lies in several recordings: one segment per record, sorted by
 * start, and the gaps between neighbours. Each segment joins three sources: the record itself, the
 * manifest beside its scene index, and the times found in its samples file. Gaps are worked out
 * only after the sort, since each compares a segment with the one right after it. The review rank
 * is also what decides a segment's videoReady.
 */
#include "services/recording/lookup/recorded_segments.hpp"
#include <algorithm>
#include <fstream>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/files/safe_files.hpp"

namespace tarnivel::recording {

namespace {

using Time = std::optional<std::int64_t>;

struct SampleBounds {
    Time first_game_ms, last_game_ms, last_observed_ms;
};

Time whole_number(const Json& row, Keys keys) {
    const Json* value = first_member(row, keys);
    return value ? json_i64_or_text(*value) : Time();
}

// Milliseconds win, and seconds are only asked when there are none: 12.5 seconds become 12500. A
// negative time counts as no time at all.
Time game_time_ms(const Json& row) {
    Time time = whole_number(row, {"gameTimeMs", "game_time_ms"});
    const auto seconds = row["gameTime"].as_f64();
    if (!time && seconds && *seconds >= 0) time = rounded_i64(*seconds * 1000);
    return time && *time >= 0 ? time : Time();
}

// What stands outside the compressed part of each sample is enough.
SampleBounds segment_sample_bounds(const Json& record, const fs::path& folder) {
    SampleBounds bounds;
    const fs::path file = text_of(record["liveClientSamplesPath"]);
    // The path comes from the record, so a file outside the recording's folder isn't opened and
    // the bounds stay empty.
    if (!file_within_directory(folder, file)) return bounds;
    std::ifstream lines(file, std::ios::binary);
    for (std::string line; std::getline(lines, line);) {
        const Json row = parse_json(line).value_or(Json());
        // The match must agree. Account and session are only compared where the row names them as
        // text, so a row without them still counts.
        const bool is_own = whole_number(row, {"gameId", "game_id"}) == json_i64_or_text(record["gameId"]) &&
                            (!row["accountKey"].is_text() || row["accountKey"] == record["accountKey"]) &&
                            (!row["sessionId"].is_text() || row["sessionId"] == record["sessionId"]);
        if (!is_own) continue;
        if (const Time time = game_time_ms(row)) {
            // First and last go by the order of the lines, not by the smallest and greatest time.
            if (!bounds.first_game_ms) bounds.first_game_ms = time;
            bounds.last_game_ms = time;
        }
        if (const Time seen = positive(json_i64_or_text(row["capturedAtUnixMs"]))) bounds.last_observed_ms = seen;
    }
    return bounds;
}

Json either(const Json& record, const Json& manifest, const char* key) {
    const Json* own = record.find(key);
    return own ? *own : manifest[key];
}

Json segment_of(const Json& record) {
    const fs::path folder = fs::path(text_of(record["sceneIndexPath"])).parent_path();
    const fs::path file = folder / session_files::manifest;
    const Json manifest = file_within_directory(folder, file) ? read_json(file).value_or(Json()) : Json();
    const Json* status = first_member(manifest, {"lifecycleStatus", "status"});
    const bool running = status && status->as_text() == "recording", ended = status && status->as_text() == "finished";
    // While the manifest still says "recording", a finish time in the record is passed over. Once
    // it says "finished", the manifest's last update stands in for a missing one.
    Time finished = running ? Time() : json_i64_or_text(record["finishedAtUnixMs"]);
    if (!finished && ended) finished = json_i64_or_text(manifest["updatedAtUnixMs"]);
    const SampleBounds bounds = segment_sample_bounds(record, folder);
    return Json::object({{"finishedAtUnixMs", finished},
                         {"firstGameTimeMs", bounds.first_game_ms},
                         {"lastGameTimeMs", bounds.last_game_ms},
                         {"lastObservedAtUnixMs", bounds.last_observed_ms},
                         {"sessionId", record["sessionId"]},
                         {"startedAtUnixMs", either(record, manifest, "startedAtUnixMs")},
                         {"stopReason", either(record, manifest, "stopReason")},
                         {"unfinalized", running || ended ? Json(running) : Json()},
                         {"videoReady", recorded_session_review_rank(record) == 3}});
}

// Null when the one goes on where the other ended. By the game's clock, if both have it.
Json gap_between(const Json& earlier, const Json& later) {
    // With a last game time of 600000 and a first of 660000 the gap is 60000 ms on the game's
    // clock. If either is missing, both ends are taken anew from the wall clock, so the two clocks
    // are never subtracted from each other.
    Time start = json_i64_or_text(earlier["lastGameTimeMs"]), end = json_i64_or_text(later["firstGameTimeMs"]);
    const bool by_game = start && end;
    if (!by_game) {
        start = json_i64_or_text(earlier["finishedAtUnixMs"]);
        if (!start) start = json_i64_or_text(earlier["lastObservedAtUnixMs"]);
        end = json_i64_or_text(later["startedAtUnixMs"]);
    }
    // Segments that touch or overlap leave no gap, and neither does an end that isn't known.
    if (!start || !end || *start >= *end) return {};
    return Json::object({{"basis", by_game ? "gameTime" : "wallTime"},
                         {"durationMs", *end - *start},
                         {"endMs", *end},
                         {"fromSessionId", earlier["sessionId"]},
                         {"startMs", *start},
                         {"toSessionId", later["sessionId"]}});
}

}

int recorded_session_review_rank(const Json& record) {
    if (record["sessionMode"].as_text() == "telemetry_only") return 0;
    const Json known = read_present_scene_index(text_of(record["sceneIndexPath"]));
    if (known.is_null()) return 0;
    const Json* summary = known["summary"].find("video_ready");
    // The summary's answer stands alone when it has one: a false there isn't overruled by
    // playback_video.
    if ((summary ? *summary : known["playback_video"]["ready"]).as_bool() == true) return 3;
    return known["scenes"].items().empty() ? 1 : 2;
}

RecordedSegments build_session_segments(std::span<const Json> records) {
    std::vector<Json> segments;
    for (const Json& record : records) segments.push_back(segment_of(record));
    // A segment without a start time sorts last. Those with equal times keep the order of the
    // records.
    std::ranges::stable_sort(segments, {}, [](const Json& segment) {
        return json_i64_or_text(segment["startedAtUnixMs"]).value_or(std::numeric_limits<std::int64_t>::max());
    });
    RecordedSegments found;
    for (std::size_t i = 1; i < segments.size(); ++i)
        if (Json gap = gap_between(segments[i - 1], segments[i]); !gap.is_null())
            found.coverage_gaps.push(std::move(gap));
    // The list is moved away here, so the gaps have to be read from it before.
    found.segments = Json(std::move(segments));
    return found;
}

}
