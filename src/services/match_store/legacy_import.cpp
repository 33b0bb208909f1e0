/*
 * Brings the contents of the older JSON files into the database as one migration with two steps.
 * The first step fills a `LegacyData` from the files, the second hands it to `LegacyWriter`, which
 * drops what the database knows already, stores the rest and notes the counts in the report. Both
 * steps share that one `LegacyData`, so the reading has to come first. A separate check tells from
 * the migration entries whether the files are still needed.
 */
#include "services/match_store/legacy_import.hpp"
#include <algorithm>
#include <array>
#include "services/match_store/legacy_reader.hpp"
#include "services/match_store/storage_status.hpp"

namespace tarnivel::match_store {

namespace {

// Good for one run: it works on the caller's lists and takes out of them what isn't to be written.
class LegacyWriter {
public:
    LegacyWriter(Database& database, MigrationReport& report, LegacyData& data)
        : database_(database), report_(report), data_(data) {}

    Result<> write_everything();

private:
    Result<> forget_known();
    template <class T>
    Result<> forget_known(std::vector<LegacyItem<T>>& items, std::string_view statement,
                          const std::function<std::vector<SqlValue>(const T&)>& own_key);
    Result<> count_rows();

    Database& database_;
    MigrationReport& report_;
    LegacyData& data_;
};

Result<> LegacyWriter::write_everything() {
    // Has to come first, since the loops below write whatever the lists still hold and the count
    // of imported items is taken from their sizes. Documents and artifacts aren't filtered here.
    TRY(forget_known());
    for (const auto& [account, game_id, entry] : data_.summaries)
        TRY(upsert_match_index(database_, account, data_.history_source, entry));
    for (const auto& [account, game_id, cached] : data_.documents)
        TRY(store_canonical_record(database_, account, game_id, cached.source, cached.document));
    for (const auto& [account, game_id, entry] : data_.reviews)
        TRY(store_review_cache_entry(database_, account, game_id, entry));
    for (const auto& [account, game_id, product] : data_.products)
        TRY(replace_derived_product(database_, account, game_id, product));
    for (const auto& [account, game_id, artifact] : data_.artifacts)
        TRY(insert_artifact_ref(database_, account, game_id, artifact.ref, artifact.created_at));

    // A product with game id 0 belongs to the account and not to a match, so it isn't counted;
    // neither are artifacts. 3 summaries, 2 documents, 1 review and 4 products, one of them with
    // id 0, make 9.
    const auto of_matches = std::ranges::count_if(data_.products, [](const auto& item) { return item.game_id != 0; });
    report_.imported =
        static_cast<std::int64_t>(data_.summaries.size() + data_.documents.size() + data_.reviews.size()) + of_matches;
    return count_rows();
}

// An import may come late, after one that failed: what was stored meanwhile is newer than every old file. Matches and
// timelines are merged by their sources anyway.
Result<> LegacyWriter::forget_known() {
    using Values = std::vector<SqlValue>;
    // The type is named in each call because it can't be deduced from a lambda that is passed for
    // a std::function. A summary has no key values beyond account and match.
    TRY(forget_known<MatchIndexEntry>(data_.summaries, "SELECT 1 FROM match_index WHERE account_key=? AND game_id=?",
                                      [](const auto&) { return Values(); }));
    // The values must stand in the order of the placeholders that follow the first two.
    TRY(forget_known<ReviewCacheEntry>(
        data_.reviews, "SELECT 1 FROM review_cache WHERE account_key=? AND game_id=? AND tier=? AND analysis_method=?",
        [](const auto& entry) {
            return Values{entry.tier, entry.method_key};
        }));
    return forget_known<DerivedProduct>(
        data_.products, "SELECT 1 FROM derived_products WHERE account_key=? AND game_id=? AND consumer=?",
        [](const auto& product) { return Values{product.consumer}; });
}

// Asks the database for each item by its full key and keeps those for which no row comes back.
// `own_key` gives the part of the key that only this kind of item has.
template <class T>
Result<> LegacyWriter::forget_known(std::vector<LegacyItem<T>>& items, std::string_view statement,
                                    const std::function<std::vector<SqlValue>(const T&)>& own_key) {
    std::vector<LegacyItem<T>> unknown;
    for (LegacyItem<T>& item : items) {
        std::vector<SqlValue> key = own_key(item.content);
        // Account and match go in front, where each statement expects them: a review ends up with
        // account, match, tier and method.
        key.insert(key.begin(), {item.account_key, item.game_id});
        bool is_known = false;
        TRY(database_.each(statement, key, [&](const SqlRow&) {
            // One row is proof enough, so no further one is asked for.
            is_known = true;
            return false;
        }));
        // Only items of a match count as skipped, as only they count as imported.
        if (!is_known)
            unknown.push_back(std::move(item));
        else if (item.game_id != 0)
            ++report_.skipped;
    }
    // The old list holds moved-from items by now, so it is replaced as a whole.
    items = std::move(unknown);
    return {};
}

// Counts whole tables after the writing, so rows that were there before the import are included.
Result<> LegacyWriter::count_rows() {
    Json& validation = report_.details.member("validation");
    for (const auto& [name, table] :
         {std::pair("matchIndexCount", "match_index"), std::pair("canonicalMatchCount", "canonical_matches"),
          std::pair("canonicalTimelineCount", "canonical_timelines")})
        validation.set(name, TRY(count_table_rows(database_, table)));
    return {};
}

}

Result<> import_legacy_json(Database& database, const Scope& scope) {
    LegacyData data;
    // `data` is captured by reference in both steps and lives only as long as this call.
    return run_migration(
        database,
        {.id = legacy_import_id,
         .prepare = [&](MigrationReport& report) { return read_legacy_data(scope, report, data); },
         .write = [&](MigrationReport& report) { return LegacyWriter(database, report, data).write_everything(); }});
}

// A database that can't be opened, a missing entry or another status each give false, so one
// completed migration without the other isn't enough.
bool legacy_files_taken_over() {
    auto database = open_match_data_hub_read_only();
    return database && std::ranges::all_of(std::array{legacy_import_id, timeline_backfill_id}, [&](auto id) {
               const auto entry = migration_status_entry(*database, id);
               return entry && (*entry)["status"].as_text() == "completed";
           });
}

}
