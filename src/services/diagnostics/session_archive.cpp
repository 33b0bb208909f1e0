/*
 * Keeps one size-bounded JSON checkpoint per run in a common folder and reads these files back for
 * support. Opening an archive checks the session id, makes the folder private and prunes it; each
 * write then projects the diagnostics, adds the sidecar history, shortens the record until it fits
 * and replaces the run's file. Reading rebuilds a record from known members and projects its
 * diagnostics again, so a stored file is reduced like a fresh one. The session id links both
 * sides, as file names are made from it and parsed back to it.
 */
#include "services/diagnostics/session_archive.hpp"
#include <algorithm>
#include <optional>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/data_folder.hpp"
#include "base/core/file_times.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "services/diagnostics/archive_projection.hpp"
#include "services/diagnostics/kept_values.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::string_view checkpoint_schema = "diagnostic_session_checkpoint_v1",
                           history_schema = "diagnostic_session_history_v1", evidence = "bounded_metadata_only";
// 128 << 10 is 131072 bytes, the one bound for writing, reading and pruning. The seven earlier
// files are those of other runs, so with this run's own there are up to eight.
constexpr std::size_t most_bytes = 128 << 10, most_earlier_files = 7, most_told_sessions = 5, sidecar_snapshots = 12;
// kept_ms comes to 604,800,000. The capture interval is only told in the records; nothing here
// keeps time by it.
constexpr std::uint64_t kept_days = 7, kept_ms = kept_days * 24 * 60 * 60 * 1000, capture_interval_ms = 15'000,
                        writes_between_pruning = 12;

constexpr std::string_view hex_digits = "0123456789abcdefABCDEF", id_signs = "0123456789abcdefABCDEF-";

// The id becomes part of a file name. Without dots and separators it can neither lead out of the
// folder nor confuse archive_name, which splits at the first dot.
bool is_session_id(std::string_view text) {
    return !text.empty() && text.size() <= 80 && text.find_first_not_of(id_signs) == text.npos;
}

std::string file_of(std::string_view session) { return fmt::format("session-{}.json", session); }
std::string temporary_of(std::string_view session) { return fmt::format("session-{}.tmp", session); }

struct ArchiveName {
    std::string session;
    bool is_temporary = false;
};

// The reverse of file_of and temporary_of: "session-18f-0000abcd.json" gives the session
// "18f-0000abcd". Only the two exact endings count, so "session-18f.json.tmp" is refused, its rest
// being ".json.tmp".
std::optional<ArchiveName> archive_name(const fs::path& path) {
    constexpr std::string_view begin = "session-";
    const std::string name = path.filename().string();
    if (!name.starts_with(begin)) return {};
    // A name without a dot gives npos. Limited to the size, it makes the ending empty, where
    // substr would throw for npos.
    const std::size_t dot = std::min(name.find('.'), name.size());
    ArchiveName found{.session = name.substr(begin.size(), dot - begin.size()),
                      .is_temporary = name.substr(dot) == ".tmp"};
    if (!is_session_id(found.session) || (!found.is_temporary && name.substr(dot) != ".json")) return {};
    return found;
}

// No link, wherever it leads
bool is_plain_file(const fs::path& path) {
    // The error needs no look of its own: a failed query gives a type other than regular, and so
    // false.
    std::error_code unknown;
    return fs::symlink_status(path, unknown).type() == fs::file_type::regular;
}

// Asked before a write. A folder, a link or a failed query other than "not found" gives false, and
// the write is refused.
bool is_free_or_plain(const fs::path& path) {
    std::error_code unknown;
    return fs::symlink_status(path, unknown).type() == fs::file_type::not_found || is_plain_file(path);
}

Result<> system_result(const std::error_code& error) { return error ? Result<>(fail(error.message())) : Result<>(); }

// A text that is too long or has a foreign character is replaced as a whole, not cut.
std::string kept_version(std::string_view version) {
    const bool is_version = version.size() <= 64 && !diagnostic_text_has_foreign_char(version, TextSigns::label);
    return std::string(is_version ? version : omitted);
}

Json kept_commit(std::string_view commit) {
    return commit.size() <= 64 && commit.find_first_not_of(hex_digits) == commit.npos ? Json(commit) : Json();
}

// Whether the sidecar told anything at all
bool tells_something(const Json& snapshot) {
    // Looks two levels deep. {"a": null, "b": {"c": null}} tells nothing, while {"b": {"c": 0}}
    // does, since zero is a value and null is not.
    return std::ranges::any_of(snapshot.members(), [](const Json::Member& member) {
        if (!member.value.is_object()) return !member.value.is_null();
        return std::ranges::any_of(member.value.members(), [](const auto& inner) { return !inner.value.is_null(); });
    });
}

// Lets go of the older half of every timeline, and says how many events that were.
std::uint64_t forget_older_halves(Json& diagnostics) {
    std::uint64_t forgotten = 0;
    for (const std::string_view section : checkpoint_sections) {
        const std::size_t count = std::as_const(diagnostics)[section]["recent"].items().size();
        if (count == 0) continue;
        Json& recent = diagnostics.member(section).member("recent");
        Json::Items items = recent.take_items();
        // Rounded up, so five events lose three and a single one goes too. Otherwise a list of one
        // would stay forever and fitting_text could not come to its end.
        const auto older = static_cast<std::ptrdiff_t>(count - count / 2);
        // Takes from the front, which relies on every timeline being ordered with the oldest
        // first.
        items.erase(items.begin(), items.begin() + older);
        recent = Json(std::move(items));
        forgotten += static_cast<std::uint64_t>(older);
    }
    return forgotten;
}

// A stored checkpoint with the members that belong into it, reduced again: whoever wrote the file. Null when it is none
// of that session.
Json read_checkpoint(const Json& stored, std::string_view session) {
    // The id inside must match the one from the file name, so a renamed file is not taken for
    // another session. Both times must be unsigned numbers, as sorting and expiry need the
    // checkpoint's.
    if (stored["schemaVersion"] != Json(checkpoint_schema) || stored["sessionId"] != Json(session) ||
        !stored["checkpointAtUnixMs"].as_u64() || !stored["startedAtUnixMs"].as_u64())
        return {};
    // A version that is no text becomes "unknown"; a text that kept_version refuses becomes its
    // mark for omitted values.
    const auto version = stored["appVersion"].as_text();
    return Json::object(
        {{"schemaVersion", checkpoint_schema},
         {"sessionId", session},
         {"startedAtUnixMs", stored["startedAtUnixMs"]},
         {"checkpointAtUnixMs", stored["checkpointAtUnixMs"]},
         {"appVersion", version ? kept_version(*version) : "unknown"},
         {"sourceCommit", stored["sourceCommit"].is_text() ? kept_commit(text_of(stored["sourceCommit"])) : Json()},
         {"checkpointSequence", kept_count(stored["checkpointSequence"])},
         {"captureIntervalMs", kept_count(stored["captureIntervalMs"])},
         {"truncatedEvents", kept_count(stored["truncatedEvents"])},
         {"finalCheckpoint", kept_flag(stored["finalCheckpoint"])},
         {"evidenceScope", evidence},
         {"diagnostics", project_archive_diagnostics(stored["diagnostics"])}});
}

struct StoredSessions {
    std::vector<Json> found;
    std::uint64_t unreadable = 0, oversized = 0, expired = 0;

    // Each file ends in exactly one of found, unreadable and expired. One over most_bytes counts
    // as oversized and as unreadable as well.
    void add(const fs::path& file, std::string_view session, std::uint64_t now_ms) {
        const auto text = read_file(file, most_bytes);
        if (!text && text.error().cause() == "too_large") oversized += 1;
        const auto document = text ? parse_json(*text) : std::unexpected(text.error());
        Json checkpoint = document ? read_checkpoint(*document, session) : Json();
        // Age goes by the time inside the checkpoint here, while prune goes by the file's
        // modification time.
        if (checkpoint.is_null())
            unreadable += 1;
        else if (ms_since(time_of(checkpoint), now_ms) > kept_ms)
            expired += 1;
        else
            found.push_back(std::move(checkpoint));
    }

    // read_checkpoint returns no record without this number, so the 0 is never used for a session
    // in found.
    static std::uint64_t time_of(const Json& checkpoint) {
        return checkpoint["checkpointAtUnixMs"].as_u64().value_or(0);
    }
};

}

SessionArchive::SessionArchive(fs::path folder, const Run& run)
    : folder_(std::move(folder)),
      session_id_(run.session_id),
      identity_(Json::object({{"schemaVersion", checkpoint_schema},
                              {"sessionId", run.session_id},
                              {"startedAtUnixMs", run.started_at_ms},
                              {"appVersion", kept_version(run.version)},
                              {"sourceCommit", kept_commit(run.source_commit)},
                              {"captureIntervalMs", capture_interval_ms},
                              {"evidenceScope", evidence}})) {}

// The id is checked before the disk is touched. Pruning here clears old files even if this run
// never writes one. Any of these steps failing means no archive.
Result<SessionArchive> SessionArchive::open(const fs::path& folder, const Run& run) {
    if (!is_session_id(run.session_id)) return fail("invalid_diagnostic_session_id");
    TRY(make_private(folder));
    SessionArchive archive(folder, run);
    TRY(archive.prune(run.started_at_ms));
    return archive;
}

// The counter rises only after the file is replaced, so a failed write leaves its sequence number
// to the next one. The sidecar snapshot it added stays remembered all the same.
Result<> SessionArchive::write(const Json& diagnostics, const Moment& moment) {
    Json projected = project_archive_diagnostics(diagnostics);
    add_sidecar_history(projected, moment.unix_ms);

    Json record = identity_;
    record.set("checkpointAtUnixMs", moment.unix_ms);
    record.set("checkpointSequence", written_ + 1);
    record.set("finalCheckpoint", moment.is_final);
    // Set before the size is measured, so the member is part of the measured text. fitting_text
    // overwrites it when events have to go.
    record.set("truncatedEvents", 0);
    record.set("diagnostics", std::move(projected));
    const std::string text = TRY(fitting_text(std::move(record)));

    const fs::path file = folder_ / file_of(session_id_);
    // Both names are checked before anything is written, so an odd entry under either leaves the
    // last checkpoint as it was.
    if (!is_free_or_plain(folder_ / temporary_of(session_id_))) return fail("checkpoint_temp_not_regular");
    if (!is_free_or_plain(file)) return fail("checkpoint_not_regular");
    // The temporary carries the session's name so that a later run can recognise one left behind
    // and remove it in prune.
    TRY(replace_file(file, text, {.only_owner = true, .temporary_name = temporary_of(session_id_), .flushes = false}));
    written_ += 1;
    // Prunes after writes 1, 12, 24 and so on. If that fails, the caller gets the error although
    // the checkpoint is already stored and counted.
    return written_ == 1 || written_ % writes_between_pruning == 0 ? prune(moment.unix_ms) : Result<>();
}

// The checkpoint tells the sidecar's history as this object remembers it, in place of the
// section's own "recent". When the section is absent or says nothing now, the earlier snapshots
// are still attached.
void SessionArchive::add_sidecar_history(Json& projected, std::uint64_t now_ms) {
    constexpr std::string_view section = "hpCapture";
    if (projected[section].is_object()) {
        // Must go before the snapshot is copied, or each remembered snapshot would carry a list of
        // its own.
        projected.member(section).erase("recent");
        if (const Json& snapshot = std::as_const(projected)[section]; tells_something(snapshot)) {
            // Makes room first, so the deque never holds more than twelve.
            if (sidecar_.size() >= sidecar_snapshots) sidecar_.pop_front();
            sidecar_.push_back(Json::object({{"observedAtUnixMs", now_ms}, {"snapshot", snapshot}}));
        }
    }
    if (!sidecar_.empty()) projected.member(section).set("recent", Json::Items(sidecar_.begin(), sidecar_.end()));
}

// Halves all timelines together until the text fits: one of five events shrinks to two, one and
// none. Each round removes at least one event or fails, so the loop ends. The record is a copy,
// free to be changed.
Result<std::string> SessionArchive::fitting_text(Json record) const {
    std::uint64_t forgotten = 0;
    for (;;) {
        std::string text = record.to_text();
        if (text.size() <= most_bytes) return text;
        const std::uint64_t more = forget_older_halves(record.member("diagnostics"));
        if (more == 0) return fail("checkpoint_size_exceeded");
        forgotten += more;
        record.set("truncatedEvents", forgotten);
    }
}

// What other runs left. This run's own files are never touched.
Result<> SessionArchive::prune(std::uint64_t now_ms) const {
    std::vector<std::pair<fs::file_time_type, fs::path>> kept;
    std::error_code error;
    for (fs::directory_iterator entry(folder_, error), end; !error && entry != end; entry.increment(error)) {
        const auto name = archive_name(entry->path());
        // Files with other names, links and folders stay where they are and don't count towards
        // the limit.
        if (!name || name->session == session_id_ || !is_plain_file(entry->path())) continue;
        std::error_code unknown;
        const auto written = entry->last_write_time(unknown);
        const auto size = entry->file_size(unknown);
        if (unknown) continue;
        // Temporaries of other sessions go whatever their age, and files over the limit go because
        // read_file would refuse them anyway.
        if (name->is_temporary || size > most_bytes || ms_since(unix_ms_of(written), now_ms) > kept_ms) {
            std::error_code stays;
            fs::remove(entry->path(), stays);
            TRY(system_result(stays));
        } else {
            kept.emplace_back(written, entry->path());
        }
    }
    // A listing that broke off ends the loop early. The error is returned before the sorting, so
    // no files are dropped by count from an incomplete list.
    TRY(system_result(error));
    // Newest first by file time, with the path deciding ties. Of ten files, those at places 7, 8
    // and 9 are then removed.
    std::ranges::sort(kept, std::greater());
    for (std::size_t place = most_earlier_files; place < kept.size(); ++place) {
        fs::remove(kept[place].second, error);
        TRY(system_result(error));
    }
    return {};
}

Json build_session_history(const fs::path& folder, std::string_view current_session, std::uint64_t now_ms) {
    std::error_code error;
    fs::directory_iterator entry(folder, error);
    // A folder that does not exist yet is told apart from one that can't be read.
    if (error)
        return Json::object(
            {{"schemaVersion", history_schema},
             {"readStatus", error == std::errc::no_such_file_or_directory ? "not_created" : "unavailable"},
             {"sessions", Json::array()}});

    StoredSessions stored;
    for (const fs::directory_iterator end; entry != end && !error; entry.increment(error))
        if (const auto name = archive_name(entry->path()); name && !name->is_temporary && is_plain_file(entry->path()))
            stored.add(entry->path(), name->session, now_ms);
    // A listing that breaks off counts as one more unreadable file, so the answer shows that
    // something is absent.
    if (error) stored.unreadable += 1;

    // Sorted before the cut, so the newest five remain. With eight found, omittedSessions becomes
    // 3.
    std::ranges::stable_sort(stored.found, std::greater(), StoredSessions::time_of);
    const std::size_t count = stored.found.size();
    stored.found.resize(std::min(count, most_told_sessions));
    for (Json& session : stored.found)
        session.set("relation", std::as_const(session)["sessionId"] == Json(current_session)
                                    ? "current_process_checkpoint"
                                    : "previous_process_checkpoint");
    // omittedSessions has to stay ahead of sessions: braced lists are evaluated from left to
    // right, and the move empties found.
    return Json::object({{"schemaVersion", history_schema},
                         {"readStatus", "ok"},
                         {"currentSessionId", current_session},
                         {"omittedSessions", count - stored.found.size()},
                         {"sessions", std::move(stored.found)},
                         {"unreadableFiles", stored.unreadable},
                         {"oversizedFiles", stored.oversized},
                         {"expiredSessions", stored.expired},
                         {"retentionDays", kept_days},
                         {"maxStoredSessions", most_earlier_files + 1},
                         {"maxExportSessions", most_told_sessions},
                         {"maxSessionBytes", most_bytes},
                         {"captureIntervalMs", capture_interval_ms},
                         {"coverage", "periodic_checkpoints_not_a_complete_event_journal"},
                         {"unexpectedExitInference", "no_final_checkpoint_does_not_prove_crash"}});
}

Json stored_checkpoint(const fs::path& folder, std::string_view session) {
    // Checked before a path is built from the id. Unlike the history, this sets no age limit.
    if (!is_session_id(session)) return {};
    const auto text = read_file(folder / file_of(session), most_bytes);
    const auto document = text ? parse_json(*text) : std::unexpected(text.error());
    return document ? read_checkpoint(*document, session) : Json();
}

}
