/*
 * Opens the match database and turns documents into the compressed blobs that its rows hold. A
 * writable open checks the schema right after connecting and runs the script where something is
 * lacking; a read-only open skips that check and relies on the tables being there. On the way in,
 * a document becomes text, which is hashed with SHA-1 or compressed with zstd; on the way out, the
 * unpacked size is limited before the text is parsed.
 */
#include "services/match_store/match_data_hub.hpp"
#include "base/core/clock.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/match_store/match_data_schema.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::match_store {

namespace fs = std::filesystem;

namespace {

// No match, timeline or review comes near this; a blob that claims to is damaged.
constexpr std::size_t largest_document = 512u << 20;

// Counted at compile time, so a table or index added to the script raises the number by itself:
// now 11 tables and 3 indexes make 14. "CREATE " must stay in capitals and appear nowhere else in
// the script, or files would be misjudged.
constexpr std::int64_t tables_and_indexes = [] {
    constexpr std::string_view schema = match_data_schema, create = "CREATE ";
    std::int64_t count = 0;
    for (auto at = schema.find(create); at != schema.npos; at = schema.find(create, at + 1)) ++count;
    return count;
}();

// Running the schema at every open would need the write lock and free disk space even for reading.
Result<> prepare_schema(Database& database) {
    // The version never grew, so a file of an earlier release may lack a table that came later.
    const auto is_complete = [&]() -> Result<bool> {
        // SQLite's own entries, such as those behind primary keys and AUTOINCREMENT, are left out,
        // as they could hide the lack of a table.
        return TRY(
            database.value("SELECT user_version <> 0 AND (SELECT count(*) FROM sqlite_master WHERE name NOT "
                           "LIKE 'sqlite_%') >= ?1 FROM pragma_user_version",
                           {tables_and_indexes}))
        == SqlValue(1);
    };
    if (TRY(is_complete())) return {};
    return database.transaction([&]() -> Result<> {
        // Another one may have been first.
        if (!TRY(is_complete())) TRY(database.run_script(match_data_schema));
        return {};
    });
}

}

Result<fs::path> match_data_hub_path() {
    if (const auto folder = app_data_dir()) return *folder / "match_data_hub_v1.sqlite3";
    return fail("match data app-data directory unavailable");
}

Result<Database> open_match_data_hub() { return open_match_data_at(TRY(match_data_hub_path())); }

Result<Database> open_match_data_at(const fs::path& path) {
    Database database = TRY(Database::open(path));
    TRY(prepare_schema(database));
    return database;
}

Result<Database> open_match_data_hub_read_only() {
    return Database::open(TRY(match_data_hub_path()), {.read_only = true});
}

std::string json_hash(const Json& document) { return sha1_hex(document.to_text()); }
Blob encode_blob(const Json& document) { return {zstd(document.to_text())}; }
Result<std::string> blob_text(std::string_view blob) { return unzstd(blob, largest_document); }
Result<Json> decode_blob(std::string_view blob, const JsonSelection& wanted) {
    return parse_selected_json(TRY(blob_text(blob)), wanted);
}

EncodedJson encode_with_hash(const Json& document) {
    const std::string text = document.to_text();
    return {sha1_hex(text), {zstd(text)}};
}

// The callback stops after one row. A NULL column becomes an empty blob and goes to the decoder,
// so it is not mistaken for an absent row.
Result<std::optional<Json>> select_document(Database& database, std::string_view statement,
                                            std::initializer_list<SqlValue> values) {
    std::optional<std::string> blob;
    TRY(database.each(statement, values, [&](const SqlRow& row) {
        blob = row.blob(0).value_or("");
        return false;
    }));
    if (!blob) return std::nullopt;
    return TRY(decode_blob(*blob));
}

// An empty puuid leaves the stored one alone, and created_at keeps the time of the first insert.
Result<> upsert_account_row(Database& database, std::string_view account_key) {
    TRY(database.run(
        "INSERT INTO accounts(account_key, puuid, scope_key, created_at, last_seen_at) VALUES (?1, ?2, '', ?3, ?3) "
        "ON CONFLICT(account_key) DO UPDATE SET puuid=CASE WHEN excluded.puuid <> '' THEN excluded.puuid ELSE "
        "accounts.puuid END, last_seen_at=excluded.last_seen_at",
        {std::string(account_key), std::string(settings::puuid_of_account(account_key)), system_clock().unix_ms()}));
    return {};
}

}
