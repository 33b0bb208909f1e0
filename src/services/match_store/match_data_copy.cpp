#include "services/match_store/match_data_copy.hpp"
#include "base/core/atomic_copy.hpp"
#include "base/core/kept_file.hpp"
#include "base/core/log.hpp"
#include "base/core/urls.hpp"
#include "services/match_store/match_data_hub.hpp"

namespace tarnivel::match_store {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::match_data_repository"};

struct Table {
    std::string_view name, key, time;
};
constexpr Table tables[] = {
    {"accounts", "account_key", "last_seen_at"},
    {"last_connected_accounts", "scope_key, account_key", "last_connected_at"},
    {"match_index", "account_key, game_id", "cached_at"},
    {"canonical_matches", "account_key, game_id", "cached_at"},
    {"canonical_timelines", "account_key, game_id", "cached_at"},
    {"derived_products", "account_key, game_id, consumer, schema_version, input_hash", "cached_at"},
    {"review_cache", "account_key, game_id, tier, analysis_method", "cached_at"},
    {"artifact_refs", "account_key, game_id, artifact_kind, artifact_id", "last_accessed_at"},
    {"training_challenge_state", "scope_key, account_key, challenge_id", "updated_at"},
    {"migration_journal", "migration_id", "started_at"},
};

// Which rows come over from another database, beside those that are missing. Where that one is known to be the later
// one, the clock isn't asked: it may have been weeks ahead when a row was written.
enum class Rows { different, newer };

// In two steps: a statement that reads what it writes would first hold all the new rows in memory.
std::string bring_rows_of(const Table& table, Rows rows) {
    return fmt::format(
        "CREATE TEMP TABLE wanted AS SELECT theirs.rowid AS id FROM other.{0} theirs LEFT JOIN main.{0} ours "
        "USING({1}) WHERE ours.{2} IS NULL OR theirs.{2} {3} ours.{2};"
        "INSERT OR REPLACE INTO main.{0} SELECT * FROM other.{0} WHERE rowid IN (SELECT id FROM wanted);"
        "DROP TABLE wanted",
        table.name, table.key, table.time, rows == Rows::newer ? ">" : "<>");
}

// What sources have told of a match stays out: they can be asked again. The other database is only read: a damaged one
// stays as it was found.
Result<> bring_rows(Database& to, const fs::path& from, Rows rows) {
    TRY(to.run("ATTACH DATABASE ?1 AS other", {fmt::format("file:{}?mode=ro", encode_segment(from.string()))}));
    Result<> all;
    for (const Table& table : tables) {
        // What one table has lost isn't missing in the next.
        auto brought = to.transaction([&] { return to.run_script(bring_rows_of(table, rows)); });
        if (!brought && all) all = std::unexpected(std::move(brought).error().in(std::string(table.name)));
    }
    TRY(to.run_script("DETACH DATABASE other"));
    return all;
}

bool has_content(const fs::path& file) {
    std::error_code missing;
    return fs::file_size(file, missing) > 0 && !missing;
}

void remove_database(const fs::path& path) {
    std::error_code ignored;
    for (const char* part : {"", "-wal", "-shm"}) fs::remove(path.string() + part, ignored);
}

// A damaged copy could neither help nor be brought up to date any more. Closing it writes into it what a run that was
// killed has left in a side file.
Result<Database> open_copy(const fs::path& copy) {
    TRY(in("putting a damaged copy aside", Database::put_damaged_aside(copy)));
    return open_match_data_at(copy);
}

}

Result<> restore_match_data() {
    const fs::path path = TRY(match_data_hub_path())
    , copy = copy_of(TRY(own_match_data_path()));
    const fs::path damaged = TRY(in("putting a damaged match database aside", Database::put_damaged_aside(path)));
    if (!damaged.empty())
        log::error(target, "the match database was damaged; it was put aside", {{"kept", damaged.string()}});
    if (has_content(path) || !has_content(copy)) return {};
    static_cast<void>(open_copy(copy));  // fails where he may only read it
    remove_database(path);               // side files without their database would be read into the copy
    TRY(replace_with_copy(path, copy, {.only_owner = true}));
    log::warn(target, "the match database was restored from its copy");
    if (damaged.empty()) return {};
    Database database = TRY(open_match_data_hub());
    if (const auto saved = bring_rows(database, damaged, Rows::different); !saved)
        log::warn(target, "the damaged match database couldn't be read whole", {{"err", saved.error().text()}});
    return {};
}

Result<> take_over_match_data(Database& database) {
    const fs::path own = TRY(own_match_data_path())
    , other = stand_in_match_data_path(own);
    if (TRY(match_data_hub_path()) != own || !has_content(other)) return {};
    TRY(bring_rows(database, other, Rows::newer));
    remove_database(other);
    return {};
}

Result<> copy_match_data() {
    const fs::path own = TRY(own_match_data_path());
    if (TRY(match_data_hub_path()) != own) return {};
    Database copy = TRY(open_copy(copy_of(own)));
    return bring_rows(copy, own, Rows::different);
}

}
