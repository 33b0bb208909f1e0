/*
 * Brings timelines from the cache folder's JSON files into the database as one journaled
 * migration. The prepare step reads the files and collects those worth storing in a vector; the
 * write step stores what is in it, so prepare has to run first. Both steps ask whether a timeline
 * is stored already, and the report counts what was imported, skipped or unreadable.
 */
#include <vector>
#include "platform/system/runtime_env.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/legacy_files.hpp"
#include "services/match_store/legacy_import.hpp"
#include "services/match_store/migration_journal.hpp"

namespace tarnivel::match_store {

namespace {

struct CachedTimeline {
    std::string account_key;
    std::int64_t game_id;
    std::string source;
    CanonicalDocument document;
};

// The one account that has played this match; empty when there is none, or several.
Result<std::string> find_player(Database& database, std::int64_t game_id) {
    std::vector<std::string> accounts;
    // Two rows are enough to tell a single account from several, so the search stops there.
    TRY(database.each("SELECT DISTINCT account_key FROM canonical_matches WHERE game_id=?1 LIMIT 2", {game_id},
                      [&](const SqlRow& row) {
                          accounts.push_back(row.text(0).value_or(""));
                          return true;
                      }));
    return accounts.size() == 1 ? accounts.front() : std::string();
}

Result<bool> is_stored(Database& database, const std::string& account_key, std::int64_t game_id) {
    return TRY(database.value("SELECT EXISTS( SELECT 1 FROM canonical_timelines WHERE account_key=?1 AND game_id=?2 )",
                              {account_key, game_id}))
    == SqlValue(1);
}

// None for those that are stored already or whose match nobody knows.
Result<std::optional<CachedTimeline>> new_timeline(Database& database, CachedDocument cached) {
    if (cached.game_id == 0 || cached.document.is_null()) return std::nullopt;
    // An account named by the file itself wins; the matches are searched only when it names none.
    if (cached.account_key.empty()) cached.account_key = TRY(find_player(database, cached.game_id));
    if (cached.account_key.empty() || TRY(is_stored(database, cached.account_key, cached.game_id))) return std::nullopt;
    return CachedTimeline{cached.account_key, cached.game_id, cached.source,
                          CanonicalDocument(CanonicalKind::timeline, cached.document)};
}

}

Result<> backfill_timelines(Database& database, const Scope& scope) {
    std::vector<CachedTimeline> timelines;
    const auto prepare = [&](MigrationReport& report) -> Result<> {
        const auto folder = app_data_dir();
        if (!folder) return {};
        for (const auto& path : list_json_files(*folder / "match_timeline_cache")) {
            // A failed check ends the step before the next file is read.
            TRY(scope.check());
            auto file = read_json_document(path);
            // An unreadable file is noted and passed over, while a database error in the lines
            // below ends the whole step.
            if (!file) {
                report.add_error(path, file.error());
                continue;
            }
            if (auto found = TRY(new_timeline(database, cached_document(*std::move(file), path))))
                timelines.push_back(*std::move(found));
            else
                ++report.skipped;
        }
        return {};
    };
    const auto write = [&](MigrationReport& report) -> Result<> {
        // Two files for the same account and game both pass prepare, since neither is stored yet:
        // the first is imported here and the second counted as skipped.
        for (const auto& [account, game_id, source, document] : timelines) {
            // Stored meanwhile, or by another of the files.
            if (TRY(is_stored(database, account, game_id))) {
                ++report.skipped;
                continue;
            }
            TRY(store_canonical_record(database, account, game_id, source, document));
            ++report.imported;
        }
        return {};
    };
    return run_migration(database, {.id = timeline_backfill_id, .prepare = prepare, .write = write});
}

}
