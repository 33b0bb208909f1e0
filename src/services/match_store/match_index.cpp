/*
 * Keeps the match list of an account as one compressed summary per match, plus a record of the
 * list's own members stored as a derived product under game id 0. Writers merge a new summary with
 * the stored one and write it in the same transaction, so that no other writer's change falls
 * between the two. The upsert then decides by source and coverage whether the merged summary takes
 * the row. Readers walk the rows newest first, skip summaries that cannot be decoded, and put the
 * members around them to form a page again.
 */
#include "services/match_store/match_index.hpp"
#include <algorithm>
#include "base/core/clock.hpp"
#include "base/core/log.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_queues.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::match_store {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::match_data_repository"};
constexpr const char* history_meta = "history_meta";

// Nobody's list is lost over one damaged match.
std::optional<Json> summary_in(const SqlRow& row) {
    auto summary = decode_blob(row.blob(0).value_or(""));
    if (summary) return *std::move(summary);
    log::warn(target, "damaged match summary left out of the list", {{"err", summary.error().text()}});
    return {};
}

Result<std::optional<Json>> select_summary(Database& database, std::string_view account_key, std::int64_t game_id) {
    return select_document(database, "SELECT summary_blob FROM match_index WHERE account_key=?1 AND game_id=?2",
                           {std::string(account_key), game_id});
}

// What is to be completed. A damaged one counts as none, so that what comes now takes its place.
std::optional<Json> known_summary(Database& database, std::string_view account_key, std::int64_t game_id) {
    return select_summary(database, account_key, game_id).value_or(std::nullopt);
}

// Game id 0 cannot collide with a match, because match_index_entry refuses ids below 1. Members
// that are damaged or no object become an empty object, so the rows can still be listed.
Json list_members(Database& database, std::string_view account_key) {
    const auto members = select_derived_product(database, account_key, 0, history_meta);
    if (!members) log::warn(target, "damaged members of the match list left out", {{"err", members.error().text()}});
    return members && *members && (*members)->is_object() ? **members : Json::object();
}

// An absent time counts like 0, the value store_match_summary writes for a list that was never
// fetched as a whole.
bool is_synced(const Json& members) { return json_i64_or_zero(members["lastSyncTime"]) >= 1; }

std::string source_of(const Json& page) {
    const std::string_view source = json_trimmed_string(page["source"]);
    return std::string(source.empty() ? "unknown" : source);
}

// Walks the rows first and builds the page around them afterwards. An account without rows has no
// list, even if members are stored for it. The page's source is that of the newest row that names
// one, and it replaces whatever source the members hold.
Result<std::optional<Json>> visit_match_rows(Database& database, std::string_view account_key,
                                             const std::function<void(const ListedRow&)>& visit) {
    std::string source;
    std::int64_t cached_at = 0;
    bool has_rows = false;
    // Every page is read once: a small cache that is used again costs a fifth less than memory that is new each time.
    TRY(database.run_script("PRAGMA cache_size=-256"));
    TRY(
        database.each("SELECT summary_blob, primary_source, cached_at, game_id FROM match_index WHERE account_key=?1 "
                      "ORDER BY game_creation DESC, game_id DESC",
                      {std::string(account_key)}, [&](const SqlRow& row) {
                          has_rows = true;
                          if (source.empty()) source = row.text(1).value_or("");
                          const std::int64_t stored_at = row.integer(2).value_or(0);
                          cached_at = std::max(cached_at, stored_at);
                          // The summary is decoded only when the visitor calls the function. It
                          // refers to the row under the cursor, so it must be called within the
                          // visit and not kept for later.
                          visit({row.integer(3).value_or(0), stored_at, [&] { return summary_in(row); }});
                          return true;
                      }));
    if (!has_rows) return std::nullopt;

    Json page = list_members(database, account_key);
    const Json* synced = page.find("lastSyncTime");
    // A stored time wins, even 0, so a list that was never synced does not look synced. Without
    // one the latest row time stands in: rows stored at 1000 and 3000 give 3000, but with a stored
    // 0 the result stays 0.
    const std::int64_t last_sync = synced ? std::max<std::int64_t>(json_i64_or_zero(*synced), 0) : cached_at;
    page.set("version", "1");
    page.set("puuid", settings::puuid_of_account(account_key));
    page.set("lastSyncTime", last_sync);
    page.set("source", source);
    if (!page["duoPartners"].is_array()) page.set("duoPartners", Json::array());
    return page;
}

Result<std::optional<Json>> list_local_match_index(Database& database, std::string_view account_key) {
    Json::Items matches;
    std::optional<Json> page = TRY(visit_match_rows(database, account_key, [&](const ListedRow& row) {
        if (auto summary = row.summary()) matches.push_back(*std::move(summary));
    }));
    if (!page) return std::nullopt;
    // Counts the summaries that could be read: 10 rows with one damaged give 9. It has to come
    // before the next line, which moves the matches away.
    page->set("scannedMatches", matches.size());
    page->set("matches", std::move(matches));
    return page;
}

}

Result<> store_match_history_page(std::string_view account_key, const Json& page) {
    const std::string source = source_of(page);
    std::vector<MatchIndexEntry> entries;
    // Done before the database is opened: a match without an id fails the page before anything is
    // written, and compressing does not prolong the transaction.
    for (const Json& match : page["matches"].items()) entries.push_back(TRY(match_index_entry(match)));
    const DerivedProduct meta = history_meta_product(page);

    Database database = TRY(open_match_data_hub());
    return database.transaction([&]() -> Result<> {
        for (const MatchIndexEntry& entry : entries) TRY(upsert_match_index(database, account_key, source, entry));
        return replace_derived_product(database, account_key, 0, meta);
    });
}

// The second argument of the merge wins wherever it is not null. A whole match therefore overrides
// what was known, while a partial one merely fills gaps: known kills 7 and told kills 0 give 0 for
// a whole match and 7 for a partial one.
Json renewed_summary(const ToldMatch& told, const Json* known) {
    if (!known) return told.summary;
    return told.is_whole ? merged_match_summary(*known, told.summary) : merged_match_summary(told.summary, *known);
}

Result<> renew_match_history(std::string_view account_key, const Json& page_members, std::span<const ToldMatch> told) {
    const std::string source = source_of(page_members);
    const DerivedProduct members = history_meta_product(page_members);
    Database database = TRY(open_match_data_hub());
    return database.transaction([&]() -> Result<> {
        for (const ToldMatch& match : told) {
            const std::int64_t game_id = json_record_game_id(match.summary);
            if (game_id < 1) continue;
            const std::optional<Json> known = known_summary(database, account_key, game_id);
            const Json renewed = renewed_summary(match, known ? &*known : nullptr);
            TRY(upsert_match_index(database, account_key, source, TRY(match_index_entry(renewed))));
        }
        // The matches are stored by now; returning here commits them and leaves the members with
        // their earlier sync time.
        if (!is_synced(page_members) && is_synced(list_members(database, account_key))) return {};
        return replace_derived_product(database, account_key, 0, members);
    });
}

// A summary without an id ends with the error of match_index_entry, and the transaction stores
// nothing.
Result<> store_match_summary(std::string_view account_key, std::string_view source, const Json& summary) {
    const std::int64_t game_id = json_record_game_id(summary);
    Database database = TRY(open_match_data_hub());
    return database.transaction([&]() -> Result<> {
        const std::optional<Json> known = known_summary(database, account_key, game_id);
        const Json merged = known ? merged_match_summary(*known, summary) : summary;
        TRY(upsert_match_index(database, account_key, source, TRY(match_index_entry(merged))));
        // Members that can be read stay as they are. Damaged ones count as none and are replaced
        // by the unsynced mark below.
        if (select_derived_product(database, account_key, 0, history_meta).value_or(std::nullopt)) return {};
        // A list that only has what was looked at has never been synced, however new its rows are.
        return replace_derived_product(database, account_key, 0,
                                       history_meta_product(Json::object({{"lastSyncTime", 0}})));
    });
}

Result<> complete_match_summaries(std::string_view account_key, std::span<const Json> additions) {
    // Leaves before opening, since opening creates the file where there is none.
    if (additions.empty()) return {};
    Database database = TRY(open_match_data_hub());
    return database.transaction([&]() -> Result<> {
        for (const Json& addition : additions) {
            const std::int64_t game_id = json_record_game_id(addition);
            const std::optional<Json> known = known_summary(database, account_key, game_id);
            // Matches that are not in the list, or whose summary is damaged, are passed over;
            // additions alone would not make a usable summary.
            if (!known) continue;
            // Written directly, because upsert_match_index may keep the old summary depending on
            // its source. Source, coverage and storage time of the row stay as they were.
            TRY(database.run("UPDATE match_index SET summary_blob=?3 WHERE account_key=?1 AND game_id=?2",
                             {std::string(account_key), game_id, encode_blob(merged_match_summary(*known, addition))}));
        }
        return {};
    });
}

// Works on the top level alone: a nested object or array is replaced as a whole. Known {a:1, b:2}
// with {a:null, b:3, c:null} gives {a:1, b:3, c:null}, as a null is taken over where the key is
// new.
Json merged_match_summary(Json known, const Json& more) {
    for (const auto& [key, value] : more.members())
        if (!value.is_null() || !known.contains(key)) known.set(key, value);
    return known;
}

Result<std::optional<Json>> read_local_match_index(std::string_view account_key) {
    Database database = TRY(open_match_data_hub());
    return list_local_match_index(database, account_key);
}

Result<std::optional<Json>> read_match_rows(std::string_view account_key,
                                            const std::function<void(const ListedRow&)>& visit) {
    Database database = TRY(open_match_data_hub_read_only());
    return visit_match_rows(database, account_key, visit);
}

Result<std::optional<Json>> read_match_summary(std::string_view account_key, std::int64_t game_id) {
    Database database = TRY(open_match_data_hub());
    return select_summary(database, account_key, game_id);
}

// Rows of the unbound account sort last, however new they are; among the others the one stored
// latest wins. The literal must stay equal to legacy_unbound_account.
Result<std::optional<Json>> read_match_summary_any_account(std::int64_t game_id) {
    Database database = TRY(open_match_data_hub());
    return select_document(database,
                           "SELECT summary_blob FROM match_index WHERE game_id=?1 ORDER BY CASE WHEN "
                           "account_key='legacy:unbound' THEN 1 ELSE 0 END, cached_at DESC LIMIT 1",
                           {game_id});
}

Result<std::vector<Json>> list_recent_match_summaries(std::string_view account_key, std::int64_t before_unix_ms) {
    Database database = TRY(open_match_data_hub_read_only());
    Json::Items summaries;
    // The queue ids come from a constant table and are written into the statement; account and
    // time are bound. A creation time of 0 means unknown and is left out. The limit applies before
    // decoding, so damaged summaries make the result shorter than 40 without older matches moving
    // up.
    TRY(database.each(fmt::format("SELECT summary_blob FROM match_index WHERE account_key=?1 AND game_creation > 0 AND "
                                  "game_creation < ?2 AND queue_id IN ({}) ORDER BY game_creation DESC, game_id DESC "
                                  "LIMIT 40",
                                  fmt::join(usual_queues, ", ")),
                      {std::string(account_key), before_unix_ms}, [&](const SqlRow& row) {
                          if (auto summary = summary_in(row)) summaries.push_back(*std::move(summary));
                          return true;
                      }));
    return summaries;
}

// Records come with either spelling of the key. Callers treat a result below 1 as having no id.
std::int64_t json_record_game_id(const Json& record) {
    return json_i64_or_zero(first_present_key(record, {"gameId", "game_id"}));
}

Result<MatchIndexEntry> match_index_entry(const Json& summary) {
    const std::int64_t game_id = json_record_game_id(summary);
    if (game_id < 1) return fail("match index row missing game id");
    return MatchIndexEntry{
        .game_id = game_id,
        .game_creation = json_i64_or_zero(first_present_key(summary, {"gameCreation", "game_creation"})),
        .queue_id = json_i64_or_zero(first_present_key(summary, {"queueId", "queue_id"})),
        .coverage = snapshot_coverage(CanonicalKind::match, summary),
        .summary = encode_blob(summary)};
}

// What the match-history service tells of a match is kept; only the service itself replaces it. Time, queue and
// coverage follow every source.
Result<> upsert_match_index(Database& database, std::string_view account_key, std::string_view source,
                            const MatchIndexEntry& entry) {
    // The account row comes first, within the caller's transaction. In the update below, the
    // expressions see the old row, so the summary is judged by the old coverage. If an sgp row
    // with coverage 0.8 meets another source with 0.9, summary and source stay, but coverage
    // becomes 0.9. Between two other sources, equal or higher coverage brings the new summary in,
    // while primary_source keeps its first name.
    TRY(upsert_account_row(database, account_key));
    TRY(database.run(
        "INSERT INTO match_index( account_key, game_id, game_creation, queue_id, primary_source, coverage, cached_at, "
        "summary_blob ) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8) ON CONFLICT(account_key, game_id) DO UPDATE SET "
        "game_creation=excluded.game_creation, queue_id=excluded.queue_id, primary_source=CASE WHEN "
        "excluded.primary_source LIKE 'sgp%' THEN excluded.primary_source ELSE match_index.primary_source END, "
        "coverage=CASE WHEN excluded.coverage > match_index.coverage THEN excluded.coverage ELSE match_index.coverage "
        "END, cached_at=excluded.cached_at, summary_blob=CASE WHEN excluded.primary_source LIKE 'sgp%' OR "
        "(match_index.primary_source NOT LIKE 'sgp%' AND excluded.coverage >= match_index.coverage) THEN "
        "excluded.summary_blob ELSE match_index.summary_blob END",
        {std::string(account_key), entry.game_id, entry.game_creation, entry.queue_id, std::string(source),
         entry.coverage, system_clock().unix_ms(), entry.summary}));
    return {};
}

// The matches are left out because they have rows of their own; keeping them here would store them
// twice.
DerivedProduct history_meta_product(const Json& page) {
    Json meta = Json::object();
    for (const auto& [key, value] : page.members())
        if (key != "matches") meta.set(key, value);
    return product_of_itself(history_meta, "match_history_meta_v1", meta);
}

}
