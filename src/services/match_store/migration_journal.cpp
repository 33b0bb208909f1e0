/*
 * Runs a named migration until it has once succeeded and records its state in one row of
 * migration_journal. run_migration passes over a completed id, marks any other as running, lets
 * prepare gather its input outside the transaction, then writes and completes within one. An error
 * in prepare or write returns early and leaves the row at "running", so the next call tries again.
 * The same report passes through both steps and ends up as the counts and details of the row.
 */
#include "services/match_store/migration_journal.hpp"
#include "base/core/clock.hpp"
#include "base/core/text.hpp"

namespace tarnivel::match_store {

namespace {

Result<bool> has_completed(Database& database, const std::string& id) {
    return TRY(database.value("SELECT status FROM migration_journal WHERE migration_id=?1", {id}))
    == SqlValue(std::string("completed"));
}

// Seen from outside, an interrupted one stays "running". One that another start has just completed stays so.
Result<> mark_as_running(Database& database, const std::string& id) {
    // A repeated start renews started_at and clears completed_at; the counts and details of the
    // row stay as they are until completion overwrites them.
    TRY(
        database.run("INSERT INTO migration_journal( migration_id, status, started_at, imported_count, skipped_count, "
                     "error_count, details_json ) VALUES (?1, 'running', ?2, 0, 0, 0, '{}') ON CONFLICT(migration_id) "
                     "DO UPDATE SET status='running', started_at=excluded.started_at, completed_at=NULL WHERE "
                     "migration_journal.status<>'completed'",
                     {id, system_clock().unix_ms()}));
    return {};
}

Result<> mark_as_completed(Database& database, const std::string& id, MigrationReport& report) {
    // Counted first, because the next line moves the list away.
    const auto errors = static_cast<std::int64_t>(report.errors.size());
    report.details.set("errors", std::move(report.errors));
    TRY(database.run(
        "UPDATE migration_journal SET status='completed', completed_at=?2, imported_count=?3, "
        "skipped_count=?4, error_count=?5, details_json=?6 WHERE migration_id=?1",
        {id, system_clock().unix_ms(), report.imported, report.skipped, errors, report.details.to_text()}));
    return {};
}

}

void MigrationReport::add_error(const std::filesystem::path& path, const Error& error) {
    // A path may hold bytes that aren't UTF-8, while the report is stored as JSON text.
    errors.push_back(Json::object({{"path", repair_utf8(path.string())}, {"error", error.text()}}));
}

Result<> run_migration(Database& database, const Migration& migration) {
    const std::string id(migration.id);
    if (TRY(has_completed(database, id))) return {};
    TRY(mark_as_running(database, id));
    MigrationReport report;
    TRY(migration.prepare(report));
    TRY(database.transaction([&]() -> Result<> {
        // Another start may have completed it while this one was preparing. What was prepared here
        // is then dropped.
        if (TRY(has_completed(database, id))) return {};
        TRY(migration.write(report));
        return mark_as_completed(database, id, report);
    }));
    // So much at once leaves a side file that would stay as long as the program runs.
    (void)database.run_script("PRAGMA wal_checkpoint(TRUNCATE)");
    return {};
}

Result<Json> migration_status_entry(Database& database, std::string_view id) {
    Json entry;
    TRY(
        database.each("SELECT status, imported_count, skipped_count, error_count, completed_at FROM migration_journal "
                      "WHERE migration_id=?1",
                      {std::string(id)}, [&](const SqlRow& row) {
                          entry = Json::object({{"status", row.text(0)},
                                                {"importedCount", row.integer(1)},
                                                {"skippedCount", row.integer(2)},
                                                {"errorCount", row.integer(3)},
                                                {"completedAt", row.integer(4)}});
                          // One row is all there can be: the id is unique, as the ON CONFLICT
                          // above requires.
                          return false;
                      }));
    return entry;
}

}
