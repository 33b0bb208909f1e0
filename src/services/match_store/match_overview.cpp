/*
 * Gathers what is stored about one match of an account into a single document. The canonical match
 * and timeline are read first, and without either there is no overview, whatever else is stored.
 * Derived products and artifacts follow over the same connection. The head of the document sums up
 * source, coverage, age and conflicts of both records, and the records themselves are then moved
 * in under "data". A blob that cannot be decoded fails the whole read, while a damaged list of
 * sources or conflicts merely counts as empty.
 */
#include "services/match_store/match_overview.hpp"
#include <algorithm>
#include "services/match_store/match_data_hub.hpp"

namespace tarnivel::match_store {

namespace {

struct Match {
    std::string account_key;
    std::int64_t game_id;
};

// NULL and unreadable text both become an empty array, so the joining functions below have a list
// to walk.
Json parsed_list(const SqlRow& row, int column) {
    return parse_json(row.text(column).value_or("")).value_or(Json::array());
}

// One row of the canonical matches or timelines; null when there is none.
Result<Json> read_canonical_evidence(Database& database, const std::string& table, const Match& match) {
    // Stays null unless the callback meets a row, which is how the caller tells an absent record
    // from an empty one. The table name is joined into the statement because SQLite cannot bind
    // names; it must be a constant, never input.
    Json evidence;
    std::string blob;
    TRY(
        database.each("SELECT schema_version, primary_source, sources_json, coverage, conflicts_json, input_hash, "
                      "cached_at, data_blob FROM " +
                          table + " WHERE account_key=?1 AND game_id=?2",
                      {match.account_key, match.game_id}, [&](const SqlRow& row) {
                          evidence = Json::object({{"schemaVersion", row.text(0)},
                                                   {"primarySource", row.text(1)},
                                                   {"sources", parsed_list(row, 2)},
                                                   {"coverage", row.real(3)},
                                                   {"conflicts", parsed_list(row, 4)},
                                                   {"inputHash", row.text(5)},
                                                   {"cachedAt", row.integer(6)}});
                          blob = row.blob(7).value_or("");
                          return false;
                      }));
    // Decoded after the query, because the callback can only say whether to go on and has no way
    // to return an error.
    if (!evidence.is_null()) evidence.set("data", TRY(decode_blob(blob)));
    return evidence;
}

// Says of each entry whether it is about the match or the timeline.
Json::Items with_domain(const Json& list, const char* domain) {
    // Works on a copy, so that the records given out under "data" stay without the added key.
    Json::Items items(list.items().begin(), list.items().end());
    for (Json& item : items)
        if (item.is_object()) item.set("domain", domain);
    return items;
}

// The domain is set before comparing, so one source object found in both records appears twice,
// once for each domain, while repeats within one record are dropped. Entries that are no objects
// carry no domain: a plain "x" in both lists appears once.
Json joined_sources(const Json& match, const Json& timeline) {
    Json::Items joined;
    for (const auto& [evidence, domain] : {std::pair(&match, "match"), std::pair(&timeline, "timeline")})
        for (Json& source : with_domain((*evidence)["sources"], domain))
            if (std::ranges::find(joined, source) == joined.end()) joined.push_back(std::move(source));
    return joined;
}

// Unlike sources, equal conflicts are not dropped; those of the match come before those of the
// timeline.
Json joined_conflicts(const Json& match, const Json& timeline) {
    Json::Items joined = with_domain(match["conflicts"], "match");
    std::ranges::move(with_domain(timeline["conflicts"], "timeline"), std::back_inserter(joined));
    return joined;
}

// Reviews keep lists of their own here, which are of no use to others.
bool is_review_list(std::string_view consumer) {
    return consumer.starts_with("review_record_index:") || consumer == "review_match_overview";
}

// Gives the newest product of each consumer. Rows come newest first, so with one consumer stored
// at 200 and 100 the row of 200 is taken and the other skipped before its blob is decoded.
Result<Json> read_products(Database& database, const Match& match) {
    Json products = Json::object();
    Result<> decoded;
    TRY(
        database.each("SELECT consumer, schema_version, input_hash, cached_at, data_blob FROM derived_products WHERE "
                      "account_key=?1 AND game_id=?2 ORDER BY cached_at DESC",
                      {match.account_key, match.game_id}, [&](const SqlRow& row) {
                          const std::string consumer = row.text(0).value_or("");
                          if (is_review_list(consumer) || products.contains(consumer)) return true;
                          auto data = decode_blob(row.blob(4).value_or(""));
                          if (!data) {
                              // Carries the error out of the callback. Stopping early is no
                              // failure to the query itself, so the check after it is what reports
                              // the damage.
                              decoded = std::unexpected(std::move(data).error());
                              return false;
                          }
                          products.set(consumer, Json::object({{"schemaVersion", row.text(1)},
                                                               {"inputHash", row.text(2)},
                                                               {"cachedAt", row.integer(3)},
                                                               {"data", *std::move(data)}}));
                          return true;
                      }));
    TRY(std::move(decoded));
    return products;
}

// Lists what the rows say, newest first; whether the files at these paths still exist is not
// looked at. Without rows the result is an empty array.
Result<Json> read_artifacts(Database& database, const Match& match) {
    Json artifacts = Json::array();
    TRY(
        database.each("SELECT artifact_kind, artifact_id, path, content_hash, byte_size, created_at, "
                      "last_accessed_at, protected FROM artifact_refs WHERE account_key=?1 AND game_id=?2 ORDER BY "
                      "created_at DESC",
                      {match.account_key, match.game_id}, [&](const SqlRow& row) {
                          artifacts.push(Json::object({{"kind", row.text(0)},
                                                       {"artifactId", row.text(1)},
                                                       {"path", row.text(2)},
                                                       {"contentHash", row.text(3)},
                                                       {"byteSize", row.integer(4)},
                                                       {"createdAt", row.integer(5)},
                                                       {"lastAccessedAt", row.integer(6)},
                                                       {"protected", row.integer(7).value_or(0) != 0}}));
                          return true;
                      }));
    return artifacts;
}

// A coverage of 0 can mean an absent record or one that covers nothing; the two flags tell these
// apart.
Json coverage_of(const Json& match, const Json& timeline) {
    return Json::object({{"match", match["coverage"].as_f64().value_or(0)},
                         {"timeline", timeline["coverage"].as_f64().value_or(0)},
                         {"officialMatchAvailable", !match.is_null()},
                         {"officialTimelineAvailable", !timeline.is_null()}});
}

}

Result<std::optional<Json>> read_match_overview(std::string_view account_key, std::int64_t game_id) {
    Database database = TRY(open_match_data_hub());
    const Match asked{std::string(account_key), game_id};
    Json match = TRY(read_canonical_evidence(database, "canonical_matches", asked));
    Json timeline = TRY(read_canonical_evidence(database, "canonical_timelines", asked));
    if (match.is_null() && timeline.is_null()) return std::nullopt;

    Json products = TRY(read_products(database, asked));
    Json artifacts = TRY(read_artifacts(database, asked));
    // Built before the records are moved into "data" below, as it still reads from them. The match
    // names the primary source and the timeline does so only without a match. The later time
    // counts: a match cached at 100 and a timeline at 300 give 300.
    Json overview = Json::object({
        {"schemaVersion", match_overview_schema},
        {"accountKey", account_key},
        {"gameId", game_id},
        {"primarySource", (match.is_null() ? timeline : match)["primarySource"]},
        {"coverage", coverage_of(match, timeline)},
        {"cachedAt", std::max(match["cachedAt"].as_i64().value_or(0), timeline["cachedAt"].as_i64().value_or(0))},
        {"sources", joined_sources(match, timeline)},
        {"conflicts", joined_conflicts(match, timeline)},
    });
    overview.set("data", Json::object({{"canonicalMatch", std::move(match)},
                                       {"canonicalTimeline", std::move(timeline)},
                                       {"derivedProducts", std::move(products)},
                                       {"artifacts", std::move(artifacts)}}));
    return overview;
}

}
