#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "services/match_store/match_data_hub.hpp"

// The same match reaches us from several sources. Every document that any of them delivers is kept as a snapshot; the
// best one is the canonical match, or timeline, that everybody reads.
namespace tarnivel::match_store {

enum class CanonicalKind { match, timeline };

struct CanonicalRecord {
    Json document;
    std::string source;
};
Result<std::optional<CanonicalRecord>> read_canonical_match(std::string_view account_key, std::int64_t game_id);
// A stored timeline without frames is none.
Result<std::optional<CanonicalRecord>> read_canonical_timeline(std::string_view account_key, std::int64_t game_id);

// Where the stored match with all its players came from, without reading it; empty when there is none.
Result<std::string> complete_match_source(std::string_view account_key, std::int64_t game_id);

Result<> store_canonical_match(std::string_view account_key, std::int64_t game_id, std::string_view source,
                               const Json& match);
Result<> store_canonical_timeline(std::string_view account_key, std::int64_t game_id, std::string_view source,
                                  const Json& timeline);

// For those who store many in a transaction of their own: documents are made ready before it begins, so that nobody
// waits for the write lock while they are compressed.
struct CanonicalDocument {
    CanonicalDocument(CanonicalKind kind, const Json& document);
    CanonicalKind kind;
    EncodedJson encoded;
    double coverage;
    bool is_usable;  // a match, or a timeline with frames
};
Result<> store_canonical_record(Database& database, std::string_view account_key, std::int64_t game_id,
                                std::string_view source, const CanonicalDocument& document);

int source_authority_rank(std::string_view source);  // 0 to 4; a higher one's document is preferred
// How complete a document is, from 0 to 1. What a match list has of a match is measured like a match.
double snapshot_coverage(CanonicalKind kind, const Json& document);

}
