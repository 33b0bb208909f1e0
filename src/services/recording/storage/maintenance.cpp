/*
 * Frees the space that recordings take up and reports what went. The first pass goes through each
 * root with an age limit; the second takes sessions of all roots together, oldest first, while the
 * total is above the quota. Both go through clean_session and count(), which lowers the running
 * total that the second pass and the report rely on. A Maintenance object serves one run, as its
 * report moves the collected lists out. run_storage_maintenance holds the lock throughout and
 * turns a failure into a report with success false.
 */
#include "services/recording/storage/maintenance.hpp"
#include <algorithm>
#include <set>
#include "base/core/clock.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/settled_time.hpp"
#include "services/recording/setup/recording_preferences.hpp"
#include "services/recording/storage/session_cleanup.hpp"
#include "services/recording/storage/storage_failure.hpp"

namespace tarnivel::recording {

namespace {

// The cap on days also rules out an overflow: 3650 * 86,400,000 is about 3.2e11, far below what 64
// bits hold.
constexpr std::uint64_t day_ms = 86'400'000, longest_days = 3650, usual_days = 30;

std::uint64_t number_option(const Json& options, Keys keys, std::uint64_t otherwise) {
    for (const std::string_view key : keys) {
        const Json& value = options[key];
        // Takes numbers and numbers written as text. A value that is neither is passed over for
        // the next spelling, so "abc" under the first key and 7 under the second give 7.
        if (const auto number = value.is_text() ? parse_u64(text_of(value)) : value.as_u64()) return *number;
    }
    return otherwise;
}

bool flag_option(const Json& options, Keys keys) {
    for (const std::string_view key : keys) {
        const Json& value = options[key];
        if (const auto flag = value.as_bool()) return *flag;
        if (is_switched_on(text_of(value))) return true;
        // A clear "off" ends the search: "off" under the first key beats true under the second.
        // Text that says neither lets the next key speak.
        if (one_of(ascii_lower(trim(text_of(value))), {"0", "false", "no", "off"})) return false;
    }
    return false;
}

struct Options {
    // Values out of range are pulled in, not refused: 0 days become 1, 5000 become 3650, and a
    // quota of 0 bytes becomes 1.
    explicit Options(const Json& given)
        : days(std::clamp<std::uint64_t>(number_option(given, {"retentionDays", "retention_days"}, usual_days), 1,
                                         longest_days)),
          max_bytes(std::max<std::uint64_t>(
              number_option(given, {"maxBytes", "max_bytes"}, recording_storage_quota_bytes()), 1)),
          dry_run(flag_option(given, {"dryRun", "dry_run"})),
          include_telemetry(flag_option(given, {"includeTelemetry", "include_telemetry"})) {}

    std::uint64_t days;
    std::uint64_t max_bytes;
    bool dry_run;
    bool include_telemetry;
};

// First what is old, then the oldest of the rest until all fits. A dry run goes the same way and only leaves the files.
class Maintenance {
public:
    Maintenance(const Json& options, std::string_view spared, const Scope& scope)
        : options_(options), spared_(spared), scope_(scope), roots_(read_stored_roots()) {
        for (const StoredRoot& root : roots_) remaining_ += root.bytes();
    }

    Json run() {
        for (StoredRoot& root : roots_) clean_old(root);
        clean_beyond_quota();
        return report();
    }

private:
    void clean_old(StoredRoot& root);
    void clean_beyond_quota();
    void count(const StoredSession& session, const StorageTotals& removed);
    Json report();

    CleanupRules rules(std::uint64_t older_than_ms, bool include_telemetry) const {
        return {now_, older_than_ms, options_.dry_run, include_telemetry, spared_};
    }

    const Options options_;
    // Borrowed from the caller, like scope_, so both have to outlive the run.
    const std::string_view spared_;
    const Scope& scope_;
    // Taken once, so that all sessions of a run are handled with the same time. The age limit goes
    // by settled_time_ms instead.
    const std::uint64_t now_ = system_clock().unix_ms_u64();
    std::vector<StoredRoot> roots_;
    std::uint64_t remaining_ = 0;
    StorageTotals removed_;
    std::set<std::filesystem::path> cleaned_;
    std::uint64_t scanned_ = 0, quota_cleaned_ = 0, active_ = 0;
    Json root_reports_ = Json::array(), quota_reports_ = Json::array();
};

void Maintenance::count(const StoredSession& session, const StorageTotals& removed) {
    // Sessions that lost nothing don't count as cleaned.
    if (!removed.files) return;
    // A set of folders, so a session that loses files in both passes counts once in
    // cleanedSessions.
    cleaned_.insert(session.folder);
    removed_.add(removed);
    // Unsigned, so it stops at 0 instead of wrapping: 150 bytes removed from a remaining 100 leave
    // 0. A dry run lowers it too, which is why the report then calls the figure estimated.
    remaining_ -= std::min(remaining_, removed.bytes);
}

void Maintenance::clean_old(StoredRoot& root) {
    // With 30 days the cutoff lies 2,592,000,000 ms back. On a clock that shows less than that
    // since 1970 it becomes 0 instead of wrapping to a huge time that would make everything old.
    const std::uint64_t now = settled_time_ms(), cutoff = now - std::min(now, options_.days * day_ms);
    StorageTotals removed;
    Json sessions = Json::array();
    for (StoredSession& session : root.sessions) {
        // When asked to stop, the root is still reported, with the sessions dealt with so far.
        if (scope_.stopping()) break;
        SessionCleanup done = clean_session(session, rules(cutoff, options_.include_telemetry));
        scanned_ += 1;
        active_ += done.skipped == "active_session";
        removed.add(done.removed);
        count(session, done.removed);
        sessions.push(std::move(done.report));
    }
    root_reports_.push(Json::object({{"root", root.folder.string()},
                                     {"exists", root.exists},
                                     {"removed", removed.to_json()},
                                     {"sessions", std::move(sessions)}}));
}

void Maintenance::clean_beyond_quota() {
    // Points into roots_, which therefore may not grow or be reordered until this pass is over.
    std::vector<StoredSession*> oldest_first;
    for (StoredRoot& root : roots_)
        for (StoredSession& session : root.sessions) oldest_first.push_back(&session);
    // Root and folder settle equal times, so that the same recordings give the same order in each
    // run.
    std::ranges::stable_sort(oldest_first, {}, [](const StoredSession* session) {
        return std::tie(session->modified_ms, session->root, session->folder);
    });
    for (StoredSession* session : oldest_first) {
        // Asked before each session, so that no more goes than needed. With a quota of 10 GiB, 12
        // remaining and the oldest freeing 1, 3 and 2, the total falls to 11, then 8, and the
        // third stays.
        if (remaining_ <= options_.max_bytes || scope_.stopping()) return;
        // The spared session still counts towards the total, so the quota can stay unmet because
        // of it.
        if (!spared_.empty() && session->id() == spared_) continue;
        // With the highest possible cutoff, age no longer holds a session back, and telemetry goes
        // too, whatever includeTelemetry says.
        const SessionCleanup done = clean_session(*session, rules(std::numeric_limits<std::uint64_t>::max(), true));
        quota_cleaned_ += done.removed.files > 0;
        count(*session, done.removed);
        quota_reports_.push(Json::object({{"root", session->root.string()},
                                          {"sessionId", session->id()},
                                          {"removed", done.removed.to_json()},
                                          {"skippedReason", done.skipped.empty() ? Json() : Json(done.skipped)}}));
    }
}

// Success means that the run came to its end, not that everything fits; quotaSatisfied tells that.
// Call it once, since it empties both lists.
Json Maintenance::report() {
    return Json::object({{"success", true},
                         {"schemaVersion", "tarnivel_recording_cleanup_v1"},
                         {"dryRun", options_.dry_run},
                         {"retentionDays", options_.days},
                         {"maxBytes", options_.max_bytes},
                         {"includeTelemetry", options_.include_telemetry},
                         {"scannedSessions", scanned_},
                         {"cleanedSessions", cleaned_.size()},
                         {"quotaCleanedSessions", quota_cleaned_},
                         {"skippedActiveSessions", active_},
                         {"removed", removed_.to_json()},
                         {"removedBytes", removed_.bytes},
                         {"removedFiles", removed_.files},
                         {"remainingBytes", remaining_},
                         {"remainingBytesEstimated", options_.dry_run},
                         {"quotaSatisfied", remaining_ <= options_.max_bytes},
                         {"quotaSessions", std::move(quota_reports_)},
                         {"roots", std::move(root_reports_)}});
}

}

std::uint64_t recording_storage_quota_bytes() {
    // Widened before the shift, as 20 GiB are 21,474,836,480 bytes and don't fit 32 bits. Until
    // the player has chosen, the struct's default of 20 applies.
    return std::uint64_t{current_recording_preferences().value_or(RecordingPreferences()).max_storage_gib} << 30;
}

// Asks for telemetry explicitly, since an absent includeTelemetry counts as false. Whether the
// player wants clean-up isn't looked at here.
Json automatic_maintenance_options() {
    return Json::object(
        {{"retentionDays", usual_days}, {"maxBytes", recording_storage_quota_bytes()}, {"includeTelemetry", true}});
}

std::mutex& ended_recordings_lock() {
    static std::mutex lock;
    return lock;
}

Json run_storage_maintenance(const Json& options, std::string_view spared_session, const Scope& scope) {
    // Taken before Maintenance is built, as its constructor already reads the recordings and sums
    // up their sizes.
    const std::lock_guard alone(ended_recordings_lock());
    return or_storage_failure("storage_maintenance", "recording: storage maintenance worker failed",
                              [&] { return Maintenance(options, spared_session, scope).run(); })
        .value_or(Json::object({{"success", false},
                                {"reason", "storage_maintenance_worker_failed"},
                                {"removedBytes", 0},
                                {"remainingBytes", 0},
                                {"quotaSatisfied", false}}));
}

}
