/*
 * Rewrites optional files of a recording row by row for the package. Each kind of file is
 * described by its limits and by a function that returns what is kept of a row; one shared path
 * reads, limits and adds it. Candidate rows are kept as they are, and one bad row fails the file.
 * Rows of the track and of the reminders are built anew from known keys, and unsound ones are left
 * out.
 */
#include "services/telemetry/package/optional_files.hpp"
#include <algorithm>
#include <limits>
#include "base/core/json_fields.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/minimap/candidate_frame.hpp"
#include "services/recording/session/recording_session.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::telemetry {

namespace {

using sidecar::lies_between;

constexpr double longest_match_sec = 86'400, map_edge = 14'820;
constexpr std::uint64_t longest_match_ms = 86'400'000;

// Describes one kind of file. `name` serves both on the disk and in the package, and `failure` is
// the cause under which its failures are told, other than a cancellation.
struct OptionalFile {
    std::string_view name, failure;
    std::size_t most_bytes = 0, most_rows = 0;  // on the disk as in the package
    // If false, a file from which no row is kept is a failure.
    bool may_be_empty = true;
    // A row as the package holds it, or null for one that it leaves out
    std::function<Result<Json>(Json row)> rewrite;
};

Result<std::string> rewritten(const OptionalFile& file, const RecordingFolder& recording) {
    // Refuses a file that is too large before any of it is read.
    if (recording::size_so_far(recording.path / file.name) > file.most_bytes) return fail("too_many_bytes");
    RecordLines lines = TRY(RecordLines::open(recording.path, file.name, recording.may_go_on));
    std::string kept;
    std::size_t rows = 0;
    while (auto row = TRY(lines.next())) {
        // Left out rows don't count. Once the limit is reached a further row fails, even one that
        // would be left out.
        if (rows == file.most_rows) return fail("too_many_rows");
        const Json written = TRY(file.rewrite(std::move(row->record)));
        if (written.is_null()) continue;
        kept += written.to_text() + "\n";
        ++rows;
        // Measured again, since rewriting can make a row longer, as when defaults are filled in.
        if (kept.size() > file.most_bytes) return fail("too_many_bytes");
    }
    return kept;
}

Result<> add_optional_file(const OptionalFile& file, PackageArchive& archive, const RecordingFolder& recording) {
    // A lambda run at once, so that the early returns of TRY end here and pass through the one
    // place that sets the cause.
    const auto added = [&]() -> Result<> {
        const std::string rows = TRY(rewritten(file, recording));
        if (!rows.empty()) return archive.add(file.name, rows);
        return file.may_be_empty ? Result<>() : fail("no_rows");
    }();
    // A cancellation keeps its own cause, so the caller can tell it from a broken file.
    return added || added.error().cause() == cancelled_package ? added : in(file.failure, added);
}

// Candidates of the minimap

// Whether the row is the frame that it claims to be, and comes after the last one
bool is_next_frame(Json row, const RecordingTimes& times, std::uint64_t& last_index) {
    // `row` is a copy, so keys can be erased from it while the caller keeps them in what it
    // returns.
    const Json& told = row;
    const std::uint64_t index = told["recordingIndex"].as_u64().value_or(0);
    // Numbers must grow but may skip, as in 1, 2, 5. As the last one is 0 to begin with, a missing
    // number or a 0 is refused.
    if (index <= last_index || told["sourceEpoch"].as_u64().value_or(0) == 0 || !told["sourceDropped"].as_u64())
        return false;
    last_index = index;
    // The frame is checked without the three keys that were tested above.
    for (const char* key : {"recordingIndex", "sourceEpoch", "sourceDropped"}) row.erase(key);
    return recording::check_minimap_candidate_frame(row, times.began_ms, times.ended_ms);
}

// Where everybody was

std::optional<std::string_view> champion_key(const Json& value) {
    constexpr std::size_t longest = 32;
    const std::string_view key = text_of(value);
    const bool is_plain =
        std::ranges::all_of(key, [](char c) { return is_ascii_letter(char32_t(c)) || is_ascii_digit(char32_t(c)); });
    // An empty key passes `all_of`, so it needs a test of its own.
    return !key.empty() && key.size() <= longest && is_plain ? std::optional(key) : std::nullopt;
}

// Without the recording's own name in it
std::optional<std::string> plain_segment_id(std::string_view text) {
    constexpr std::string_view mark = ":segment:";
    // The last mark counts, as the name before it may contain another: a:segment:b:segment:7
    // becomes telemetry:segment:7.
    const std::size_t at = text.rfind(mark);
    const auto number = at == text.npos ? std::nullopt : parse_u64(text.substr(at + mark.size()));
    if (!number || *number == 0 || *number > std::numeric_limits<std::uint32_t>::max()) return {};
    return fmt::format("telemetry:segment:{}", *number);
}

// A square of the map
bool is_scope_box(const Json& bounds) {
    constexpr std::uint64_t least_side = 80;
    std::vector<std::uint64_t> edges;
    for (const Json& edge : bounds.items())
        if (const auto value = edge.as_u64()) edges.push_back(*value);
    // Edges that aren't whole numbers were dropped above, which the second size shows. The order
    // is tested before subtracting, as unsigned values would wrap. [10, 20, 110, 120] has sides of
    // 100 and passes; with 121 at the end it isn't a square.
    return bounds.size() == 4 && edges.size() == 4 && edges[2] > edges[0] && edges[3] > edges[1] &&
           edges[2] - edges[0] == edges[3] - edges[1] && edges[2] - edges[0] >= least_side;
}

bool is_position(const Json& position) {
    // A key, two whole coordinates and a number above 0 up to 1. `lies_between` must come before
    // the last dereference, which needs a number there.
    return position.is_array() && position.size() == 4 && champion_key(position[0]) && position[1].as_u64() &&
           position[2].as_u64() && lies_between(position[1], 0, map_edge) && lies_between(position[2], 0, map_edge) &&
           lies_between(position[3], 0, 1) && *position[3].as_f64() > 0;
}

bool is_plain_name(std::string_view text, std::size_t longest, std::string_view refused) {
    return !text.empty() && text.size() <= longest && !text.contains('\0') && text.find_first_of(refused) == text.npos;
}

Json track_row(const Json& row, std::uint64_t game_id) {
    constexpr std::size_t most_players = 10, longest_source = 128;
    const auto segment = plain_segment_id(text_of(row["segmentId"]));
    // A missing scope becomes 3 and fails the test for at most 2.
    const std::uint64_t scope = row["scope"].as_u64().value_or(3);
    const Json &bounds = row["bounds"], &positions = row["positions"], &blocked = row["blocked"];
    // Scope 0 has no positions, and no other scope may go without bounds. Where a time or the
    // sequence is missing, its default is one that fails the test.
    const bool is_sound =
        row["gameId"].as_u64() == game_id && segment && row["capturedAtMs"].as_u64().value_or(0) > 0 &&
        row["gameTimeMs"].as_u64().value_or(longest_match_ms + 1) <= longest_match_ms &&
        is_plain_name(text_of(row["source"]), longest_source, "\\/") && row["generation"].as_u64() &&
        row["sequence"].as_u64().value_or(0) > 0 && scope <= 2 &&
        (bounds.is_null() ? scope == 0 : is_scope_box(bounds)) && positions.is_array() &&
        positions.size() <= (scope == 0 ? 0 : most_players) && std::ranges::all_of(positions.items(), is_position) &&
        blocked.items().size() <= most_players &&
        std::ranges::all_of(blocked.items(), [](const Json& key) { return champion_key(key).has_value(); });
    if (!is_sound) return {};
    // Built anew, so a key that isn't named here doesn't reach the package.
    Json kept = Json::object({{"segmentId", *segment}, {"bounds", bounds}, {"positions", positions}});
    for (const char* key : {"gameId", "capturedAtMs", "gameTimeMs", "source", "generation", "sequence", "scope"})
        kept.set(key, row[key]);
    if (!blocked.items().empty()) kept.set("blocked", blocked);
    if (row["sourceFrameId"].as_u64()) kept.set("sourceFrameId", row["sourceFrameId"]);
    return kept;
}

// Reminders that came out of a review

std::optional<std::string_view> plain_identifier(const Json& value, std::size_t longest) {
    const std::string_view text = text_of(value);
    return is_plain_name(text, longest, "#\\/") ? std::optional(text) : std::nullopt;
}

bool is_other_match(std::string_view game, std::uint64_t game_id) {
    constexpr std::size_t longest = 20;
    // A leading zero is refused, so one match has one spelling: 42 passes, 042 doesn't. The number
    // must also differ from that of the recorded match.
    return !game.empty() && game.size() <= longest && game.front() != '0' &&
           game.find_first_not_of("0123456789") == game.npos && parse_u64(game) != game_id;
}

Json review_start_row(const Json& row, std::uint64_t game_id) {
    constexpr std::string_view schema = "review_reminder_started_v1";
    // The clock isn't among the conditions below; without a usable one the row is kept and gets
    // the default name.
    const auto rule = plain_identifier(row["ruleId"], 128), fire = plain_identifier(row["fireId"], 128),
               start = plain_identifier(row["startId"], 256), clock = plain_identifier(row["clockBasis"], 64);
    const Json& time = row["gameTime"];
    if (row["schemaVersion"].as_text() != schema || row["gameId"].as_u64() != game_id ||
        !is_other_match(text_of(row["sourceGameId"]), game_id) || !rule || !fire || !start ||
        !one_of(row["outputMode"], {"caption_only", "unknown", "audio", "sound"}) ||
        !(time.is_null() || lies_between(time, 0, longest_match_sec)))
        return {};
    Json kept = Json::object({{"schemaVersion", schema},
                              {"gameId", game_id},
                              {"sourceGameId", row["sourceGameId"]},
                              {"ruleId", *rule},
                              {"fireId", *fire},
                              {"startId", *start},
                              {"outputMode", row["outputMode"]},
                              {"gameTime", time},
                              {"clockBasis", clock.value_or("sample_extrapolation_unverified")},
                              {"hearingVerified", row["hearingVerified"].as_bool().value_or(false)}});
    // Optional, so a missing time doesn't cost the row.
    if (row["capturedAtUnixMs"].as_u64()) kept.set("capturedAtUnixMs", row["capturedAtUnixMs"]);
    return kept;
}

}

Result<> add_minimap_candidates(PackageArchive& archive, const RecordingFolder& recording) {
    // Lives outside the function below, so that it carries the order from row to row.
    std::uint64_t last_index = 0;
    // Bytes are the effective limit here, not rows. A file without a frame fails instead of being
    // skipped.
    const OptionalFile file{.name = recording::session_files::minimap_candidates,
                            .failure = "candidate_invalid",
                            .most_bytes = 5'000'000,
                            .most_rows = std::numeric_limits<std::size_t>::max(),
                            .may_be_empty = false,
                            .rewrite = [&](Json row) -> Result<Json> {
                                // One bad frame ends the whole file, where the track and the
                                // reminders would just lose the row.
                                if (!is_next_frame(row, recording.times, last_index)) return fail("invalid_frame");
                                return row;
                            }};
    return add_optional_file(file, archive, recording);
}

Result<> add_minimap_track(PackageArchive& archive, const RecordingFolder& recording) {
    // If no row is sound, no entry is added and this still succeeds.
    return add_optional_file({.name = recording::session_files::minimap_track,
                              .failure = "minimap_track_invalid",
                              .most_bytes = 25'165'824,
                              .most_rows = 43'200,
                              .rewrite = [&](Json row) { return Result<Json>(track_row(row, recording.game_id)); }},
                             archive, recording);
}

Result<> add_review_starts(PackageArchive& archive, const RecordingFolder& recording) {
    // As with the track, unsound rows are dropped and having none left isn't a failure.
    return add_optional_file(
        {.name = recording::session_files::reminder_starts,
         .failure = "review_starts_invalid",
         .most_bytes = 1'048'576,
         .most_rows = 2000,
         .rewrite = [&](Json row) { return Result<Json>(review_start_row(row, recording.game_id)); }},
        archive, recording);
}

}
