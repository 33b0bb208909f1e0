/*
 * Packs a finished recording in two passes: the first counts what is on the disk, the second
 * redacts it and writes it into the archive. The manifest goes in between, so its counts come from
 * the first pass, and the second fails if it finds other ones. The steps share the survey, the
 * counts and the accepted pictures, and therefore have to run in the order of `build`. The first
 * failing step ends the build.
 */
#include "services/telemetry/package/bundle.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/session/recording_session.hpp"
#include "services/telemetry/package/minimap_snapshots.hpp"
#include "services/telemetry/package/optional_files.hpp"
#include "services/telemetry/package/sample_rows.hpp"

namespace tarnivel::telemetry {

namespace {

namespace fs = std::filesystem;
namespace files = recording::session_files;

// What the recording says of itself
struct RecordedManifest {
    // Holds just the twelve keys that `read_manifest` asks for. Some values are passed on from
    // here as they are; the numbers beside it have been checked.
    Json told;
    std::uint64_t game_id = 0, samples = 0, decisions = 0;
    bool truncated = false;
    RecordingTimes times;
};

Result<RecordedManifest> read_manifest(const fs::path& folder) {
    const auto whole = JsonSelection::whole();
    std::vector<JsonSelection::Member> members;
    for (const char* key : {"gameId", "lifecycleStatus", "sampleCount", "runtimeDecisionEventCount", "truncated",
                            "startedAtUnixMs", "updatedAtUnixMs", "stopReason", "sessionMode", "droppedRows",
                            "skippedSlots", "droppedAfterLastInGameSample"})
        members.push_back({key, whole});
    // Tested ahead of reading, so this failure has another cause than a manifest that can't be
    // read.
    if (!recording::file_within_directory(folder, folder / files::manifest)) return fail("recording_unavailable");
    auto read = recording::read_session_json(folder, files::manifest, *JsonSelection::members(std::move(members)));
    if (!read) return fail("manifest_invalid");

    const Json& told = *read;
    // Comes before the counts, so an unfinished recording is told as not eligible even if its
    // numbers are missing too.
    if (told["lifecycleStatus"].as_text() != "finished") return fail("match_not_eligible");
    const auto game = told["gameId"].as_u64(), samples = told["sampleCount"].as_u64(),
               decisions = told["runtimeDecisionEventCount"].as_u64(), began = told["startedAtUnixMs"].as_u64(),
               ended = told["updatedAtUnixMs"].as_u64();
    const auto truncated = told["truncated"].as_bool();
    // These test whether a value is there, so a count of 0 passes, and so does an end equal to the
    // beginning.
    if (!game || !samples || !decisions || !truncated || !began || !ended || *ended < *began)
        return fail("manifest_invalid");
    // `told` refers to what is moved away here, so the numbers had to be copied out of it before.
    return RecordedManifest{*std::move(read), *game, *samples, *decisions, *truncated, {*began, *ended}};
}

Result<std::uint64_t> count_decisions(const fs::path& folder, const MayGoOn& may_go_on) {
    // The same reader as in `write_decisions`, so both passes count by the same rule.
    RecordLines lines = TRY(RecordLines::open(folder, files::decision_events, may_go_on));
    std::uint64_t count = 0;
    while (TRY(lines.next())) ++count;
    return count;
}

// Serves for one build, since the archive and the counts fill up on the way. It refers to the
// caller's match throughout, which must outlive it.
class Bundle {
public:
    explicit Bundle(const MatchToPack& match)
        : match_(match), folder_(match.recorded.session_directory), archive_(match.max_compressed_bytes) {}

    Result<std::string> build() {
        TRY(check_permission());
        recorded_ = TRY(read_manifest(folder_));
        const Json& identity = match_.recorded.telemetry_identity;
        // A missing number in the identity is unequal too, and is refused.
        if (identity["gameId"].as_u64() != recorded_.game_id) return fail("match_not_eligible");
        // Has to precede the redaction, which needs the players, and the manifest, which needs the
        // rows and the role.
        survey_ = TRY(survey_samples(folder_, recorded_.game_id, identity["durationSeconds"].as_f64().value_or(0),
                                     match_.may_go_on));
        // No file means 0 decisions. If the recording claims 5, the package is marked as truncated
        // rather than refused.
        has_decisions_ = recording::is_plain_file(folder_ / files::decision_events);
        if (has_decisions_) decisions_ = TRY(count_decisions(folder_, match_.may_go_on));

        Redaction redaction(survey_.players);
        TRY(add_manifest(redaction));
        TRY(archive_.add("match_summary.json", summary().to_text()));
        // `add_manifest` has set these, and left them empty where the pictures were refused.
        for (const MinimapSnapshot& snapshot : snapshots_) {
            TRY(check_permission());
            TRY(archive_.add(text_of(snapshot.metadata["entry"]), snapshot.png));
        }
        TRY(add_rows(redaction));
        TRY(add_sections());
        // Permission may have ended while the sections were added, and this is the last point at
        // which the package can still be stopped.
        TRY(check_permission());
        return archive_.finish();
    }

private:
    Result<> check_permission() const { return match_.may_go_on() ? Result<>() : fail(std::string(cancelled_package)); }

    // The role that the samples name counts, unless somebody else knew another.
    std::string_view role() const {
        // An empty role from the survey would agree with an empty focus role, so it's ruled out
        // separately.
        const bool agrees = one_of(match_.recorded.focus_role, {"UNKNOWN", survey_.role});
        return !survey_.role.empty() && agrees ? std::string_view(survey_.role) : "UNKNOWN";
    }

    // `truncated` is false only if nothing at all is missing, or other than it was recorded.
    Result<> add_manifest(Redaction& redaction) {
        const Json& told = recorded_.told;
        constexpr std::size_t longest_reason = 80;
        // Redacted like a row, since the text may hold a name. A loss here counts against
        // `is_whole` below.
        const auto redacted = TRY(redaction.redact(Json::object({{"text", told["stopReason"]}})));
        const Json& reason = redacted.value["text"];
        const bool has_reason = reason.is_text() && text_of(reason).size() <= longest_reason;
        // A reason that isn't text or has more than 80 bytes is replaced, which then shows in the
        // comparison in `is_whole`.
        const Json stop_reason = has_reason ? reason : Json("unknown");
        const bool has_mode = one_of(told["sessionMode"], {"recording", "telemetry_only"});
        const Json mode = has_mode ? told["sessionMode"] : Json("telemetry_only");

        const auto snapshots =
            check_minimap_snapshots(match_.snapshots, recorded_.times.began_ms, recorded_.times.ended_ms);
        // On beta, refused pictures are left out and the package is marked as truncated; on other
        // channels they end the build.
        if (snapshots)
            snapshots_ = match_.snapshots;
        else if (match_.channel != "beta")
            return snapshots;
        Json pictures = Json::array();
        for (const MinimapSnapshot& snapshot : snapshots_) pictures.push(snapshot.metadata);

        // One deviation is enough: 1200 samples claimed and 1199 surveyed make `truncated` true.
        // So does a replaced mode, even if no row is missing.
        const bool is_whole = recorded_.samples == survey_.rows && !recorded_.truncated &&
                              recorded_.decisions == decisions_ && !survey_.is_irregular && !redacted.has_losses &&
                              told["stopReason"] == stop_reason && has_mode && snapshots;
        // Gives the counted rows and decisions, not the claimed ones, since `add_rows` holds the
        // second pass against them.
        return archive_.add(files::manifest,
                            Json::object({{"schemaVersion", bundle_schema},
                                          {"gameId", recorded_.game_id},
                                          {"role", role()},
                                          {"clientVersion", program_version},
                                          {"buildChannel", match_.channel},
                                          {"consentVersion", consent_version(match_.channel)},
                                          {"lifecycleStatus", "finished"},
                                          {"stopReason", stop_reason},
                                          {"sampleCount", survey_.rows},
                                          {"truncated", !is_whole},
                                          {"droppedRows", told["droppedRows"]},
                                          {"skippedSlots", told["skippedSlots"]},
                                          {"droppedAfterLastInGameSample", told["droppedAfterLastInGameSample"]},
                                          {"runtimeDecisionEventCount", decisions_},
                                          {"sessionMode", mode},
                                          {"createdAtUnixMs", recorded_.times.began_ms},
                                          {"updatedAtUnixMs", recorded_.times.ended_ms},
                                          {"minimapSnapshots", std::move(pictures)}})
                                .to_text());
    }

    Json summary() const {
        const Json& identity = match_.recorded.telemetry_identity;
        Json summary = Json::object();
        // A fixed choice of keys, so whatever else the identity holds stays out of the summary.
        for (const char* key : {"gameId", "durationSeconds", "queueId", "mapId", "gameMode", "players"})
            summary.set(key, identity[key]);
        return summary;
    }

    // A recording that has changed since it was surveyed isn't what its manifest says.
    Result<> add_rows(Redaction& redaction) {
        const auto written = TRY(write_samples(folder_, recorded_.game_id, redaction, archive_, match_.may_go_on));
        // The manifest with its count is in the archive by now, so a difference can only be
        // refused.
        if (written != survey_.rows) return fail("recording_count_invalid");
        // Started without decisions too, so the package has the entry in either case.
        TRY(archive_.start(files::decision_events));
        return has_decisions_ ? write_decisions(redaction) : Result<>();
    }

    Result<> write_decisions(Redaction& redaction) {
        RecordLines lines = TRY(RecordLines::open(folder_, files::decision_events, match_.may_go_on));
        std::uint64_t count = 0;
        for (; const auto row = TRY(lines.next()); ++count) {
            auto [kept, has_losses] = TRY(redaction.redact(row->record));
            // Looks at the row as recorded, not at the redacted copy. A row without a game number
            // is accepted and gets it below.
            if (const Json* game = row->record.find("gameId"); game && game->as_u64() != recorded_.game_id)
                return fail("recording_identity_invalid");
            if (has_losses) kept.set("privacyFieldsRedacted", true);
            kept.set("gameId", recorded_.game_id);
            TRY(archive_.write_row(kept.to_text() + "\n"));
        }
        // A row added since the count, 41 instead of 40, fails just like a lost one.
        return count == decisions_ ? Result<>() : fail("recording_count_invalid");
    }

    Result<> add_sections() {
        const RecordingFolder recording{folder_, recorded_.game_id, recorded_.times, match_.may_go_on};
        const auto has = [&](std::string_view file) { return recording::is_plain_file(folder_ / file); };
        const OptionalSections& wanted = match_.sections;
        // A wanted section whose file is absent is skipped silently, but a failure while adding
        // one ends the whole build.
        if (wanted.minimap_candidates && has(files::minimap_candidates))
            TRY(add_minimap_candidates(archive_, recording));
        if (wanted.minimap_track && has(files::minimap_track)) TRY(add_minimap_track(archive_, recording));
        if (wanted.official_truth && match_.recorded.match_source) TRY(add_official_truth());
        if (wanted.review_starts && has(files::reminder_starts)) TRY(add_review_starts(archive_, recording));
        return {};
    }

    Result<> add_official_truth() {
        constexpr std::size_t longest = 4 << 20;
        const std::string truth = match_.recorded.match_source->to_text();
        // The limit is 4,194,304 bytes, measured on the text before the archive takes it.
        if (truth.size() > longest) return fail("official_truth_invalid");
        return in("official_truth_invalid", archive_.add("official_truth_v1.json", truth));
    }

    const MatchToPack& match_;
    const fs::path& folder_;
    PackageArchive archive_;
    RecordedManifest recorded_;
    SampleSurvey survey_;
    bool has_decisions_ = false;
    std::uint64_t decisions_ = 0;
    // Refers to the caller's pictures; empty until `add_manifest` accepts them.
    std::span<const MinimapSnapshot> snapshots_;
};

}

Result<std::string> build_game_telemetry_bundle(const MatchToPack& match) { return Bundle(match).build(); }

}
