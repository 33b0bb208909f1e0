/*
 * Gathers one report on the match database from its path, the snapshot total, two migration
 * journal entries and a row count for each listed table. The first query that fails ends it, so a
 * report is never partial.
 */
#include "services/match_store/storage_status.hpp"
#include "services/match_store/legacy_import.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/match_store/migration_journal.hpp"
#include "services/match_store/source_snapshots.hpp"

namespace tarnivel::match_store {

namespace {

// The report's name for a count, then the SQL table it comes from; the loop below unpacks them in
// this order.
struct CountedTable {
    const char* key;
    const char* name;
};
constexpr CountedTable counted_tables[] = {
    {"accounts", "accounts"},
    {"matchIndex", "match_index"},
    {"sourceSnapshots", "source_snapshots"},
    {"canonicalMatches", "canonical_matches"},
    {"canonicalTimelines", "canonical_timelines"},
    {"derivedProducts", "derived_products"},
    {"reviewCache", "review_cache"},
    {"artifactRefs", "artifact_refs"},
    {"trainingChallengeState", "training_challenge_state"},
};

}

Result<Json> build_storage_status(Database& database) {
    Json status =
        Json::object({{"schemaVersion", "match_data_hub_v1"},
                      {"databasePath", TRY(match_data_hub_path()).string()},
                      {"schemaUserVersion", 1},
                      {"rawSnapshotBytes", TRY(raw_snapshot_bytes(database))},
                      {"migration", TRY(migration_status_entry(database, legacy_import_id))},
                      {"timelineFilenameBackfill", TRY(migration_status_entry(database, timeline_backfill_id))}});
    for (const auto& [key, table] : counted_tables)
        status.member("counts").set(key, TRY(count_table_rows(database, table)));
    return status;
}

// SQL can't bind a table name as a parameter, so it goes into the text itself. COUNT(*) gives one
// integer even for an empty table, which std::get relies on.
Result<std::int64_t> count_table_rows(Database& database, const char* table) {
    return std::get<std::int64_t>(TRY(database.value(fmt::format("SELECT COUNT(*) FROM {}", table))));
}

}
