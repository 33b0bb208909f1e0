/*
 * Merges the documents that several sources deliver for a match or timeline into one row per
 * account and game. Storing keeps the arrived document as a snapshot, loads the current row,
 * decides whether the newcomer takes over, and writes the row back with its lists of sources and
 * conflicts brought up to date. Reading opens a connection of its own, stamps the row as used and
 * decodes its blob. Matches and timelines share this path and differ in their table, their test
 * for usability and their coverage formula.
 */
#include "services/match_store/canonical_matches.hpp"
#include <algorithm>
#include "base/core/clock.hpp"
#include "base/core/log.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::match_store {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::match_data_repository"};

// Given to a match with fewer than ten participants. complete_match_source asks for more than this
// same value, so the score of a match with all its players must stay above it.
constexpr double coverage_without_players = 0.35;

struct Table {
    std::string name;
    std::string snapshot_kind;
};
// The table name is joined into the SQL text, because a name can't be a bound parameter. It must
// therefore come from these constants and not from input.
const Table& table_of(CanonicalKind kind) {
    static const Table matches{"canonical_matches", "match"};
    static const Table timelines{"canonical_timelines", "timeline"};
    return kind == CanonicalKind::match ? matches : timelines;
}

// A match counts as usable whatever it holds, while a timeline needs at least one frame. A
// timeline with exactly one frame is thus usable although its coverage is 0.
bool is_usable(CanonicalKind kind, const Json& document) {
    return kind == CanonicalKind::match || !document["frames"].items().empty();
}

// What is known of a match so far: the document that was chosen, and all that it was chosen from.
struct StoredRecord {
    std::string source;
    // One entry for each pair of source and hash that has arrived, whether or not that document
    // was chosen.
    Json sources = Json::array();
    double coverage = 0;
    Json conflicts = Json::array();
    std::string hash;
    // When the chosen document was taken over; a newcomer that loses leaves it unchanged.
    std::int64_t cached_at = 0;
    Blob blob;
};

// Missing text, malformed text and JSON that is no array all give an empty list, so a damaged
// column costs its history but doesn't stop a new document from being stored.
Json parsed_list(const std::optional<std::string>& text) {
    auto list = parse_json(text.value_or(""));
    return list && list->is_array() ? *std::move(list) : Json::array();
}

Result<std::optional<StoredRecord>> find_record(Database& database, const Table& table, std::string_view account_key,
                                                std::int64_t game_id) {
    std::optional<StoredRecord> found;
    TRY(
        database.each("SELECT primary_source, sources_json, coverage, conflicts_json, input_hash, cached_at, data_blob "
                      "FROM " +
                          table.name + " WHERE account_key=?1 AND game_id=?2",
                      {std::string(account_key), game_id}, [&](const SqlRow& row) {
                          found = {.source = row.text(0).value_or(""),
                                   .sources = parsed_list(row.text(1)),
                                   .coverage = row.real(2).value_or(0),
                                   .conflicts = parsed_list(row.text(3)),
                                   .hash = row.text(4).value_or(""),
                                   .cached_at = row.integer(5).value_or(0),
                                   .blob = {row.blob(6).value_or("")}};
                          return false;
                      }));
    return found;
}

// Both values have to match within the same item; a name from one entry and a hash from another
// don't count.
bool lists(const Json& list, std::string_view first_key, std::string_view first, std::string_view second_key,
           std::string_view second) {
    return std::ranges::any_of(list.items(), [&](const Json& item) {
        return json_trimmed_string(item[first_key]) == first && json_trimmed_string(item[second_key]) == second;
    });
}

// A document that has just arrived.
struct Source {
    // The two views point into the caller's source name and document, so a Source must not outlive
    // the call that stores them.
    std::string_view name;
    std::string_view hash;
    double coverage;
    std::int64_t now;
};

// The same content delivered again by the same source adds nothing, and the first fetchedAt stays.
// The same hash from a different source is a new entry.
void note_source(StoredRecord& record, const Source& arrived) {
    if (lists(record.sources, "source", arrived.name, "hash", arrived.hash)) return;
    record.sources.push(Json::object({{"coverage", arrived.coverage},
                                      {"fetchedAt", arrived.now},
                                      {"hash", arrived.hash},
                                      {"source", arrived.name}}));
}

// Two sources that tell different things; one that corrects itself is no conflict.
void note_conflict(StoredRecord& record, const Source& arrived) {
    if (record.hash == arrived.hash || record.source == arrived.name) return;
    // The pair has an order. While A is held, a second arrival of B finds the entry A/B and adds
    // nothing; once B is held, an arrival of A is a new pair, B/A.
    if (lists(record.conflicts, "leftHash", record.hash, "rightHash", arrived.hash)) return;
    record.conflicts.push(Json::object({{"kind", "source_payload_conflict"},
                                        {"leftSource", record.source},
                                        {"leftHash", record.hash},
                                        {"rightSource", arrived.name},
                                        {"rightHash", arrived.hash},
                                        {"recordedAt", arrived.now}}));
}

bool is_stored_usable(CanonicalKind kind, const StoredRecord& stored) {
    // Only a timeline of two frames or more has a coverage, so nearly none needs to be opened for this.
    if (kind == CanonicalKind::match || stored.coverage > 0) return true;
    // Coverage 0 means no frame or a single one, and the blob has to be decoded to tell which. One
    // that can't be decoded counts as unusable, so the next document may replace it.
    const auto document = decode_blob(stored.blob.bytes);
    return document && is_usable(kind, *document);
}

bool takes_over(const CanonicalDocument& arrived, std::string_view source, const StoredRecord& stored) {
    if (!is_stored_usable(arrived.kind, stored)) return true;
    if (!arrived.is_usable) return false;
    const int rank = source_authority_rank(source);
    const int stored_rank = source_authority_rank(stored.source);
    return rank > stored_rank || (rank == stored_rank && arrived.coverage >= stored.coverage);
}

Result<> store_snapshot(Database& database, std::string_view account_key, std::int64_t game_id, std::string_view source,
                        const CanonicalDocument& document, std::int64_t now) {
    // OR IGNORE turns a clash with an existing key into a skipped insert instead of an error, so a
    // snapshot that is already there keeps its first fetched_at and the transaction goes on.
    TRY(database.run(
        "INSERT OR IGNORE INTO source_snapshots( account_key, game_id, source, snapshot_kind, payload_hash, coverage, "
        "fetched_at, last_accessed_at, payload_bytes, payload_blob ) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?7, ?8, ?9)",
        {std::string(account_key), game_id, std::string(source), table_of(document.kind).snapshot_kind,
         document.encoded.hash, document.coverage, now, static_cast<std::int64_t>(document.encoded.blob.bytes.size()),
         document.encoded.blob}));
    return {};
}

// A conflict overwrites all columns but the key, so the record must already hold the merged lists
// and, if the newcomer lost, the old blob. cached_at comes from the record, while last_accessed_at
// is the time of this write.
Result<> write_record(Database& database, const Table& table, std::string_view account_key, std::int64_t game_id,
                      const StoredRecord& record, std::int64_t now) {
    TRY(database.run(
        "INSERT INTO " + table.name +
            "( account_key, game_id, schema_version, primary_source, sources_json, coverage, conflicts_json, "
            "input_hash, cached_at, last_accessed_at, data_blob ) VALUES (?1, ?2, 'match_evidence_v1', ?3, ?4, ?5, ?6, "
            "?7, ?8, ?9, ?10) ON CONFLICT(account_key, game_id) DO UPDATE SET schema_version=excluded.schema_version, "
            "primary_source=excluded.primary_source, sources_json=excluded.sources_json, coverage=excluded.coverage, "
            "conflicts_json=excluded.conflicts_json, input_hash=excluded.input_hash, cached_at=excluded.cached_at, "
            "last_accessed_at=excluded.last_accessed_at, data_blob=excluded.data_blob",
        {std::string(account_key), game_id, record.source, record.sources.to_text(), record.coverage,
         record.conflicts.to_text(), record.hash, record.cached_at, now, record.blob}));
    return {};
}

Result<> store_alone(CanonicalKind kind, std::string_view account_key, std::int64_t game_id, std::string_view source,
                     const Json& document) {
    const CanonicalDocument ready(kind, document);
    Database database = TRY(open_match_data_hub());
    // The row is read, merged and written back as one unit. Without the transaction another writer
    // could come between the read and the write, and its entries in the lists would be lost.
    return database.transaction([&] { return store_canonical_record(database, account_key, game_id, source, ready); });
}

// Only the retention of old matches looks at this, so it is no reason to wait or to fail.
void mark_as_used(Database& database, const Table& table, std::string_view account_key, std::int64_t game_id) {
    (void)database.run_script("PRAGMA busy_timeout=100");
    // The short timeout set above stays in force on this connection, so a later statement on it
    // would give up on a lock just as soon.
    const auto marked =
        database.run("UPDATE " + table.name + " SET last_accessed_at=?3 WHERE account_key=?1 AND game_id=?2",
                     {std::string(account_key), game_id, system_clock().unix_ms()});
    if (!marked) log::debug(target, "use of a stored match not marked", {{"err", marked.error().text()}});
}

Result<std::optional<CanonicalRecord>> read_record(CanonicalKind kind, std::string_view account_key,
                                                   std::int64_t game_id) {
    const Table& table = table_of(kind);
    Database database = TRY(open_match_data_hub());
    std::optional<std::string> blob;
    CanonicalRecord record;
    TRY(database.each("SELECT data_blob, primary_source FROM " + table.name + " WHERE account_key=?1 AND game_id=?2",
                      {std::string(account_key), game_id}, [&](const SqlRow& row) {
                          blob = row.blob(0).value_or("");
                          record.source = row.text(1).value_or("");
                          return false;
                      }));
    // A row with a NULL blob still sets the optional, to an empty string, so this return means
    // that there is no row.
    if (!blob) return std::nullopt;
    mark_as_used(database, table, account_key, game_id);
    // A blob that can't be decoded is an error for the caller, unlike a missing row or a timeline
    // without frames, which are empty results. By now the row has been marked as used in either
    // case.
    record.document = TRY(decode_blob(*blob));
    if (!is_usable(kind, record.document)) return std::nullopt;
    return record;
}

}

Result<std::optional<CanonicalRecord>> read_canonical_match(std::string_view account_key, std::int64_t game_id) {
    return read_record(CanonicalKind::match, account_key, game_id);
}
Result<std::optional<CanonicalRecord>> read_canonical_timeline(std::string_view account_key, std::int64_t game_id) {
    return read_record(CanonicalKind::timeline, account_key, game_id);
}

Result<std::string> complete_match_source(std::string_view account_key, std::int64_t game_id) {
    Database database = TRY(open_match_data_hub());
    // The comparison is strict: a match with 0.35 is passed over, while 0.85 and 1.0 are accepted.
    const SqlValue source = TRY(database.value(
        "SELECT primary_source FROM canonical_matches WHERE account_key=?1 AND game_id=?2 AND coverage > ?3",
        {std::string(account_key), game_id, coverage_without_players}));
    const auto* text = std::get_if<std::string>(&source);
    return text ? *text : std::string();
}

Result<> store_canonical_match(std::string_view account_key, std::int64_t game_id, std::string_view source,
                               const Json& match) {
    return store_alone(CanonicalKind::match, account_key, game_id, source, match);
}
Result<> store_canonical_timeline(std::string_view account_key, std::int64_t game_id, std::string_view source,
                                  const Json& timeline) {
    return store_alone(CanonicalKind::timeline, account_key, game_id, source, timeline);
}

// The call is written with its namespace because inside the constructor the member is_usable hides
// the function of that name.
CanonicalDocument::CanonicalDocument(CanonicalKind document_kind, const Json& document)
    : kind(document_kind),
      encoded(encode_with_hash(document)),
      coverage(snapshot_coverage(document_kind, document)),
      is_usable(match_store::is_usable(document_kind, document)) {}

// Does several statements that belong together and opens no transaction itself, so the caller has
// to hold one.
Result<> store_canonical_record(Database& database, std::string_view account_key, std::int64_t game_id,
                                std::string_view source, const CanonicalDocument& document) {
    const Table& table = table_of(document.kind);
    const std::int64_t now = system_clock().unix_ms();
    TRY(upsert_account_row(database, account_key));
    TRY(store_snapshot(database, account_key, game_id, source, document, now));

    const Source arrived{source, document.encoded.hash, document.coverage, now};
    std::optional<StoredRecord> stored = TRY(find_record(database, table, account_key, game_id));
    // Decided before the record is touched, since takes_over compares the newcomer with the
    // document held until now. The first document of a game is chosen even if it is unusable.
    const bool is_chosen = !stored || takes_over(document, source, *stored);
    if (!stored)
        stored.emplace();
    else
        note_conflict(*stored, arrived);
    note_source(*stored, arrived);
    // These fields describe one document and change together. note_conflict must come before them,
    // as it needs the old source and hash. A newcomer that loses skips this block but still leaves
    // its snapshot and its entries in the lists.
    if (is_chosen) {
        stored->source = source;
        stored->coverage = document.coverage;
        stored->hash = document.encoded.hash;
        stored->cached_at = now;
        stored->blob = document.encoded.blob;
    }
    return write_record(database, table, account_key, game_id, *stored, now);
}

// The first test that fits decides, without regard to case: "LCU_recording" has rank 3, because
// the lcu test comes before the recording one. An unknown name has rank 0, so it can replace only
// another of rank 0 or an unusable document.
int source_authority_rank(std::string_view source) {
    const std::string name = ascii_lower(source);
    if (name.starts_with("sgp") || name.contains("authoritative_sgp")) return 4;
    if (name.starts_with("lcu") || name.contains("official")) return 3;
    if (name.contains("zhangmeng") || name.contains("external")) return 2;
    if (name.contains("recording") || name.contains("visual")) return 1;
    return 0;
}

double snapshot_coverage(CanonicalKind kind, const Json& document) {
    // All or nothing: one frame gives 0.0 and two give 1.0.
    if (kind == CanonicalKind::timeline) return document["frames"].items().size() >= 2 ? 1.0 : 0.0;
    constexpr std::size_t players = 10;
    // Participants are tested before identities, so nine participants give 0.35 however many
    // identities there are. Ten participants with nine identities give 0.85, and ten of both give
    // 1.0.
    if (document["participants"].items().size() < players) return coverage_without_players;
    return document["participantIdentities"].items().size() < players ? 0.85 : 1.0;
}

}
