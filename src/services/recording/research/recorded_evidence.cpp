/*
 * Answers one question about a match from its recordings' line files, in two passes over sessions
 * and sources. The first asks for an index of each wanted file and sets aside what can't be used;
 * the second counts the indexed records inside the window and reads their lines back. Between the
 * two, the states of the usable sample files are merged and sorted, because gaps are judged over
 * the recordings together. An overview stops at the counts and is built from the indexes without
 * reading lines. Unknowns and accounts gather in members on the way and are moved into the result
 * at the end, so a query object runs once.
 */
#include "services/recording/research/recorded_evidence.hpp"
#include <algorithm>
#include <set>
#include "base/core/atomic_file.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/documents/record_time.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "services/recording/research/coverage.hpp"
#include "services/recording/research/overview.hpp"
#include "services/recording/research/record_projection.hpp"

namespace tarnivel::recording {

namespace {

// A source that can be read
struct UsableSource {
    const RecordedSession* session = nullptr;
    const ResearchSource* source = nullptr;
    fs::path file;
    std::shared_ptr<const RecordIndex> index;
    Json account;  // its entry in the result
};

// Why a file that should be there can't be used
std::string_view refusal(const RecordedSession& session, const ResearchSource& source, bool exists) {
    // The order of the tests decides the answer. A file that exists got here because it failed the
    // folder check, so its path is at fault. For an absent file expiry outranks the other
    // explanations, then a manifest without a decision count shows that such events were not
    // recorded. Removed telemetry explains only missing samples; a missing note file is plainly
    // missing.
    const Json& manifest = session.manifest;
    if (exists) return "source_path_rejected";
    if (text_of(manifest["retentionState"]) == "expired") return "source_expired";
    if (source.kind == ResearchSource::Kind::decision && !manifest.contains("runtimeDecisionEventCount"))
        return "source_not_recorded";
    const bool was_removed = manifest["storageCleanup"]["telemetryRemoved"].as_bool() == true;
    return source.kind == ResearchSource::Kind::sample && was_removed ? "source_removed_by_retention"
                                                                      : "source_missing";
}

Json reason_count(std::string_view reason) { return Json::object({{reason, 1}}); }

class EvidenceQuery {
public:
    EvidenceQuery(const Scope& scope, const ResearchRequest& request, const RecordIndexes& indexes)
        : scope_(scope), request_(request), query_(request.query), indexes_(indexes) {}

    Result<Json> run(std::span<const RecordedSession> sessions) {
        const auto wanted = sources_for(query_.kind);
        // Without sessions the loops below do nothing, and the result comes out as "unavailable"
        // with one account for each wanted source.
        if (sessions.empty()) note_nothing_recorded(wanted);
        for (const RecordedSession& session : sessions)
            for (const ResearchSource* source : wanted) {
                TRY(scope_.check());
                open(session, *source);
            }
        // Must wait until the last file is open, as a later recording can fill a gap of an earlier
        // one, and must come before take and take_overview, which use the gaps and the sorted
        // states.
        const SampledCoverage all = coverage_of_all();
        for (UsableSource& source : usable_) TRY(take(source, all.missing));
        if (query_.is_overview()) take_overview();
        return result();
    }

private:
    std::size_t limit() const {
        constexpr std::size_t usual = 512;
        return query_.limit.value_or(usual);
    }

    // The two file members are null rather than false: with no folder to look in, nobody can tell
    // whether a file was registered or exists.
    void note_nothing_recorded(std::span<const ResearchSource* const> wanted) {
        unknowns_.insert("recording_missing_or_account_unverified");
        for (const ResearchSource* source : wanted)
            accounts_.push_back(Json::object({{"source", source->name},
                                              {"availability", "session_missing_or_unbound"},
                                              {"file_registered", nullptr},
                                              {"file_exists", nullptr},
                                              {"matched", 0},
                                              {"reason_counts", reason_count("session_missing_or_unbound")}}));
    }

    // Each file's account stands in the order in which the files were looked at.
    void open(const RecordedSession& session, const ResearchSource& source) {
        const fs::path file = session.folder / source.file;
        std::error_code none;
        // The overload with an error code doesn't throw, so a file that can't be looked at counts
        // as absent.
        const bool exists = fs::is_regular_file(file, none);
        Json account =
            Json::object({{"source", source.name},
                          {"source_id", session.id(request_)},
                          {"file_registered", !text_of(session.manifest["paths"][source.manifest_key]).empty()},
                          {"file_exists", exists},
                          {"matched", 0}});
        // Moves the account away, so it may run only once for a file and must be followed by a
        // return.
        const auto refuse = [&](std::string_view availability, std::string_view reason, bool is_unknown) {
            if (is_unknown) unknowns_.insert(fmt::format("{}:{}", source.name, reason));
            account.set("availability", availability);
            account.set("reason_counts", reason_count(reason));
            accounts_.push_back(std::move(account));
        };
        // Stands before the index is asked for, so that no index is requested for a path that
        // leads out of the recording's folder.
        if (!file_within_directory(session.folder, file)) {
            const std::string_view reason = refusal(session, source, exists);
            return refuse(reason, reason, true);
        }
        auto index = indexes_(session, source, file);
        if (!index) return refuse("source_rejected", index.error().cause(), true);
        // The same content under the same source name counts once, even out of two folders;
        // otherwise its records would be returned twice. It is no unknown, because the first copy
        // already answers for it.
        if (!used_.emplace(source.name, (*index)->source_sha256).second)
            return refuse("duplicate_source", "duplicate_source", false);
        // Holds the file's place with an empty account until take fills it in. With the first file
        // refused and the second usable, accounts_ has two items and places_ is {1}.
        accounts_.emplace_back();
        places_.push_back(accounts_.size() - 1);
        usable_.push_back({&session, &source, file, *std::move(index), std::move(account)});
    }

    // Where a match was recorded in two parts, one covers what the other misses.
    SampledCoverage coverage_of_all() {
        for (const UsableSource& source : usable_)
            if (source.source->holds_states())
                states_.insert(states_.end(), source.index->entries.begin(), source.index->entries.end());
        // The entries were appended file by file, so their times can jump back where the next
        // recording begins.
        std::ranges::stable_sort(states_, {}, &IndexedRecord::time_ms);
        return sampled_state_coverage(states_, {query_.start_ms, query_.end_ms});
    }

    Json counts_of(const UsableSource& source, std::size_t matched, std::size_t omitted) {
        const RecordIndex& index = *source.index;
        Json counts = Json::object();
        // These counts belong to the whole file, not to the window: a record without a time or an
        // identity can't be placed in one. Any of them also makes the result "partial".
        for (const auto& [reason, count] : {std::pair("oversized_records", index.oversized_records),
                                            {"parse_errors", index.parse_errors},
                                            {"rejected_identity_records", index.unbound_records},
                                            {"time_missing", index.untimed_records}}) {
            if (count == 0) continue;
            counts.set(reason, count);
            unknowns_.insert(fmt::format("{}:{}:{}", source.source->name, reason, count));
        }
        // The window being empty or the limit being reached is noted here for the source only;
        // result() adds the unknowns for the query as a whole.
        if (matched == 0) counts.set("window_no_samples", 1);
        if (omitted != 0) counts.set("limit_omitted", omitted);
        return counts;
    }

    Result<> take(UsableSource& source, const Json& missing) {
        const auto [first, last] = source.index->within(query_.start_ms, query_.end_ms);
        // The limit is shared by the sources in their order. With a limit of 512 and 500 items
        // already found, room is 12, so of 40 matches 12 are retained and 28 omitted. The inner
        // min keeps the unsigned subtraction from wrapping. An overview retains all matches here,
        // since its limit applies to minutes and not to records.
        const std::size_t matched = last - first, room = limit() - std::min(limit(), evidence_.size()),
                          retained = query_.is_overview() ? matched : std::min(room, matched);
        const std::span<const IndexedRecord> entries(source.index->entries);
        const bool holds_states = source.source->holds_states();
        // The gaps are those of all recordings together, so a file without gaps of its own is
        // marked as well when the others leave some.
        if (holds_states && !missing.empty()) unknowns_.insert("live_client_sample:coverage_gaps");

        Json& account = source.account;
        account.set("binding", source.session->binding);
        account.set("availability", "available");
        account.set("reason_counts", counts_of(source, matched, matched - retained));
        account.set("retained", retained);
        account.set("record_count", entries.size());
        account.set("matched", matched);
        // What is covered is told for this file alone, while the missing intervals below are the
        // shared ones; the two need not add up to the window.
        account.set("intervals", holds_states
                                     ? sampled_state_coverage(entries, {query_.start_ms, query_.end_ms}).covered
                                     : event_coverage(entries.subspan(first, matched)));
        account.set("missing_intervals", holds_states ? missing : Json::array());
        account.set("coverage_semantics", holds_states ? "sampled_state_only" : "recorded_event_times_only");
        account.set("source_sha256", source.index->source_sha256);
        // The source's position in usable_ gives its place in places_. This holds only for a
        // reference into usable_ itself, not for a copy, and while the two grow together.
        accounts_[places_[static_cast<std::size_t>(&source - usable_.data())]] = std::move(account);
        // An overview counts its total in minutes later; adding records here would make it look
        // truncated.
        if (query_.is_overview()) return {};
        total_ += matched;
        return read(source, entries.subspan(first, retained));
    }

    // Each line must be the very one that was indexed, and the file the same before and after.
    Result<> read(const UsableSource& source, std::span<const IndexedRecord> entries) {
        auto file = FileReader::open(source.file);
        if (!file) return fail("source_unreadable");
        ContextAnchorSource context(source.file);
        for (const IndexedRecord& entry : entries) {
            TRY(scope_.check());
            std::string line(entry.bytes, '\0');
            // Jumps from line to line by the indexed offsets, so the cost depends on the retained
            // records and not on the size of the file.
            if (!file->skip_to(entry.offset)) return fail("source_read_failed");
            // Fewer bytes than indexed mean that the file has become shorter; a failed read counts
            // as 0 bytes and ends here too.
            if (file->read(line.data(), line.size()).value_or(0) != line.size()) return fail("source_changed");
            if (sha256_hex(line) != entry.sha256) return fail("source_changed_after_index");
            // A UTF-8 byte order mark is cut off only after the hash was compared, because the
            // hash covers the line's bytes as they are stored.
            const auto stored = parse_json(std::string_view(line).substr(line.starts_with("\xEF\xBB\xBF") ? 3 : 0));
            const auto record = stored ? decode_recording_sample(context, *stored, entry.offset) : stored;
            if (!record) return fail("source_parse_failed");
            // The identity is tested on the decoded record itself, so the index alone never
            // decides that a record belongs to the request.
            if (!record_matches_request(*record, request_)) return fail("source_binding_changed");
            evidence_.push_back(Json::object(
                {{"evidence_ref", fmt::format("local:{}:{}:{}:{}", source.session->id(request_), source.source->name,
                                              entry.sequence, entry.sha256.substr(0, 12))},
                 {"kind", query_.kind},
                 {"game_time_ms", entry.time_ms},
                 {"source_time_ms", entry.time_ms},
                 {"time_quality", "recorded_game_clock"},
                 {"source", source.source->name},
                 {"data", project_research_record(*record, *source.source, entry.time_ms, entry.sequence)}}));
        }
        // The line hashes prove only the lines that were read; the fingerprint also has to match
        // for the file as a whole. On failure the items already in evidence_ go nowhere, as run()
        // returns the error instead of a result.
        if (TRY(source_fingerprint(source.file)) != source.index->fingerprint)
            return fail("source_changed_after_query");
        return {};
    }

    void take_overview() {
        OverviewMinutes minutes({query_.start_ms, query_.end_ms}, states_);
        for (const UsableSource& source : usable_) minutes.add(*source.source, source.index->minutes);
        Json::Items found = minutes.take();
        // The total is taken before the limit cuts the list: of 40 minutes with a limit of 30, 30
        // are returned and the result is marked as truncated.
        total_ = found.size();
        for (Json& minute : found) {
            if (evidence_.size() == limit()) break;
            // A copy, because the minute itself is moved into "data" below.
            const Json start = std::as_const(minute)["start_ms"];
            evidence_.push_back(Json::object(
                {{"evidence_ref", fmt::format("overview:{}:{}", request_.game_id, start.as_u64().value_or(0))},
                 {"kind", "overview"},
                 {"game_time_ms", start},
                 {"source_time_ms", start},
                 {"time_quality", "minute_bucket_navigation_only"},
                 {"source", "overview"},
                 {"data", std::move(minute)}}));
        }
    }

    Json result() {
        // Items came source by source. A stable sort keeps that order among items of the same
        // time, and an item without a readable time goes to the front as 0.
        std::ranges::stable_sort(evidence_, {},
                                 [](const Json& item) { return u64_or_digits(item["game_time_ms"]).value_or(0); });
        // Counted before evidence_ is moved into the result. The two unknowns below must also be
        // in the set before the status is chosen, since a single one turns "available" into
        // "partial".
        const std::size_t returned = evidence_.size();
        if (returned < total_) unknowns_.insert("query_limit_reached_narrow_time_range");
        if (returned == 0) unknowns_.insert("no_records_in_requested_window");
        Json result = Json::object({{"schema_version", "review_evidence_result_v1"},
                                    {"gameId", request_.told_game_id},
                                    {"accountKey", request_.account},
                                    {"query_id", query_.id},
                                    {"status", returned == 0       ? "unavailable"
                                               : unknowns_.empty() ? "available"
                                                                   : "partial"},
                                    {"evidence", std::move(evidence_)},
                                    {"coverage", Json::object({{"requested_start_ms", query_.start_ms},
                                                               {"requested_end_ms", query_.end_ms},
                                                               {"total_matched", total_},
                                                               {"returned", returned},
                                                               {"truncated", total_ > returned},
                                                               {"sources", std::move(accounts_)}})},
                                    {"unknowns", Json::Items(unknowns_.begin(), unknowns_.end())}});
        aggregate_reason_counts(result);
        return result;
    }

    // The four references are borrowed, so the query must not outlive the arguments it was made
    // from.
    const Scope& scope_;
    const ResearchRequest& request_;
    const ResearchRequest::Query& query_;
    const RecordIndexes& indexes_;
    std::vector<UsableSource> usable_;
    // Runs parallel to usable_: the item at i is the position in accounts_ that belongs to the
    // usable source at i.
    std::vector<std::size_t> places_;    // of their accounts
    std::vector<IndexedRecord> states_;  // of all recordings together
    std::set<std::pair<std::string_view, std::string>> used_;
    std::set<std::string> unknowns_;
    Json::Items accounts_, evidence_;
    // Matched records, or minutes for an overview, before the limit; more than returned means
    // truncated.
    std::size_t total_ = 0;
};

}

Result<Json> query_recorded_evidence(const Scope& scope, std::span<const RecordedSession> sessions,
                                     const ResearchRequest& request, const RecordIndexes& indexes) {
    return EvidenceQuery(scope, request, indexes).run(sessions);
}

// Builds the totals anew from the sources, so it can run again after a source was added without
// counting twice. Two "live_client_sample" sources with 2 and 3 parse errors give
// "live_client_sample:parse_errors" as 5.
void aggregate_reason_counts(Json& result) {
    Json totals = Json::object();
    for (const Json& source : std::as_const(result)["coverage"]["sources"].items())
        for (const auto& [reason, count] : source["reason_counts"].members()) {
            Json& total = totals.member(fmt::format("{}:{}", source["source"].as_text().value_or("unknown"), reason));
            total = total.as_u64().value_or(0) + count.as_u64().value_or(0);
        }
    result.member("coverage").set("reason_counts", std::move(totals));
}

}
