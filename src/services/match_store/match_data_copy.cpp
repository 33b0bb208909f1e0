#include "services/match_store/match_data_copy.hpp"
#include <map>
#include <vector>
#include "base/core/atomic_copy.hpp"
#include "base/core/full_disk.hpp"
#include "base/core/kept_file.hpp"
#include "base/core/log.hpp"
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

// What is known of a row before it is read: its key, and when it was written.
struct Entry {
    std::string key;
    std::int64_t time = 0;
};

struct Entries {
    std::map<std::int64_t, Entry> rows;  // by their numbers in the table
    Result<> all;                        // or why some are missing
};

// A walk through the table ends where it is damaged. Its index still names the rows behind that, which can be found one
// by one.
Entries entries_of(Database& database, const Table& table) {
    const std::string ask = fmt::format("SELECT rowid, json_array({}), {} FROM {}", table.key, table.time, table.name);
    Entries found;
    const auto note = [&](const SqlRow& row) {
        found.rows[row.integer(0).value_or(0)] = {row.text(1).value_or(""), row.integer(2).value_or(0)};
        return true;
    };
    found.all = database.each(ask, {}, note);
    if (found.all) return found;
    std::vector<std::int64_t> ids;
    static_cast<void>(database.each(fmt::format("SELECT rowid FROM {}", table.name), {}, [&](const SqlRow& row) {
        ids.push_back(row.integer(0).value_or(0));
        return true;
    }));
    for (const std::int64_t id : ids)
        if (!found.rows.contains(id)) static_cast<void>(database.each(ask + " WHERE rowid=?1", {id}, note));
    return found;
}

SqlValue value_in(const SqlRow& row, int column) {
    if (const auto number = row.integer(column)) return *number;
    if (const auto real = row.real(column)) return *real;
    if (auto text = row.text(column)) return *std::move(text);
    if (auto blob = row.blob(column)) return Blob{*std::move(blob)};
    return {};
}

struct Column {
    std::string name;
    bool may_be_null = false;
};

// Damage inside a document shows only when that is read, and a row whose bytes were lost reads as nulls.
Result<> check_value(const Column& column, const SqlValue& value) {
    if (std::holds_alternative<std::monostate>(value) && !column.may_be_null) return fail(column.name + " is missing");
    if (const auto* blob = std::get_if<Blob>(&value)) TRY(decode_blob(blob->bytes, *JsonSelection::shape()));
    const auto* text = std::get_if<std::string>(&value);
    if (text && !text->empty() && column.name.ends_with("_json")) TRY(parse_json(*text));
    return {};
}

// Empty for one that was deleted since it was found.
Result<std::vector<SqlValue>> read_row(Database& database, const Table& table, std::span<const Column> columns,
                                       std::string_view names, std::int64_t id) {
    std::vector<SqlValue> values;
    TRY(database.each(fmt::format("SELECT {} FROM {} WHERE rowid=?1", names, table.name), {id}, [&](const SqlRow& row) {
        for (int i = 0; i < std::ssize(columns); ++i) values.push_back(value_in(row, i));
        return false;
    }));
    for (std::size_t i = 0; i < values.size(); ++i) TRY(check_value(columns[i], values[i]));
    return values;
}

Result<std::vector<Column>> columns_of(Database& database, const Table& table) {
    std::vector<Column> columns;
    TRY(database.each("SELECT name, \"notnull\" OR pk FROM pragma_table_info(?1)", {std::string(table.name)},
                      [&](const SqlRow& row) {
                          columns.push_back({row.text(0).value_or(""), row.integer(1) == 0});
                          return true;
                      }));
    return columns;
}

// A row that can't be read keeps no other from coming over, and takes the place of none. The failure tells of the first
// such row.
Result<> bring_rows_of(const Table& table, Database& to, Database& from, Rows wanted) {
    const std::vector<Column> columns = TRY(columns_of(to, table));
    std::string names, places;
    for (const Column& column : columns) {
        const std::string_view comma = names.empty() ? "" : ", ";
        names += fmt::format("{}{}", comma, column.name);
        places += fmt::format("{}?", comma);
    }
    const std::string put = fmt::format("INSERT OR REPLACE INTO {}({}) VALUES ({})", table.name, names, places);

    Entries theirs = entries_of(from, table), ours = entries_of(to, table);
    TRY(std::move(ours.all));
    std::map<std::string, std::int64_t, std::less<>> known;
    for (auto& [id, entry] : ours.rows) known.emplace(std::move(entry.key), entry.time);
    const auto is_wanted = [&](const Entry& entry) {
        const auto own = known.find(entry.key);
        if (own == known.end()) return true;
        return wanted == Rows::newer ? entry.time > own->second : entry.time != own->second;
    };

    TRY(to.transaction([&]() -> Result<> {
        for (const auto& [id, entry] : theirs.rows) {
            if (!is_wanted(entry)) continue;
            const auto row = read_row(from, table, columns, names, id);
            if (row && !row->empty()) TRY(to.run(put, *row));
            if (!row && theirs.all) theirs.all = std::unexpected(row.error());
        }
        return {};
    }));
    return theirs.all;
}

// What sources have told of a match stays out: they can be asked again. The other database is only read: a damaged one
// stays as it was found.
Result<> bring_rows(Database& to, const fs::path& path, Rows wanted) {
    Database from = TRY(Database::open(path, {.read_only = true}));
    Result<> all;
    for (const Table& table : tables)
        if (auto brought = bring_rows_of(table, to, from, wanted); !brought && all)
            all = std::unexpected(std::move(brought).error().in(std::string(table.name)));
    return all;
}

bool has_content(const fs::path& file) {
    std::error_code missing;
    return fs::file_size(file, missing) > 0 && !missing;
}

void remove_database(const fs::path& path) {
    std::error_code ignored;
    for (const char* part : {"", "-wal", "-shm", "-journal"}) fs::remove(path.string() + part, ignored);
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
    , copy = copy_of(path);
    const fs::path damaged = TRY(in("putting a damaged match database aside", Database::put_damaged_aside(path)));
    // A link to the damaged one, or to the copy of one that has gone, stays until all that it holds has come over: this
    // run may be killed meanwhile, or find no room.
    const fs::path unfinished = path.string() + ".unfinished";
    std::error_code ignored;
    if (!damaged.empty()) {
        log::error(target, "the match database was damaged; it was put aside", {{"kept", damaged.string()}});
        fs::remove(unfinished, ignored);
        fs::create_symlink(damaged, unfinished, ignored);
    }
    const bool is_begun = has_content(path);  // perhaps since an earlier run that could not restore it
    if (!is_begun && has_content(copy)) {
        fs::create_symlink(copy, unfinished, ignored);  // unless there is one
        static_cast<void>(open_copy(copy));             // fails where he may only read it
        remove_database(path);                          // side files without their database would be read into the copy
        TRY(replace_with_copy(path, copy, {.only_owner = true}));
        log::warn(target, "the match database was restored from its copy");
    }
    const fs::path rest = damaged.empty() ? fs::read_symlink(unfinished, ignored) : damaged;
    if (rest.empty()) return {};

    Database database = TRY(open_match_data_hub());
    const FullDiskWatch disk;
    const Rows wanted = damaged.empty() ? Rows::newer : Rows::different;
    if (is_begun && has_content(copy)) static_cast<void>(bring_rows(database, copy, wanted));
    if (const auto saved = bring_rows(database, rest, wanted); !saved)
        log::warn(target, "the damaged match database couldn't be read whole", {{"err", saved.error().text()}});
    if (!disk.was_full()) fs::remove(unfinished, ignored);
    return {};
}

Result<> copy_match_data() {
    const fs::path path = TRY(match_data_hub_path());
    Database copy = TRY(open_copy(copy_of(path)));
    return bring_rows(copy, path, Rows::different);
}

}
