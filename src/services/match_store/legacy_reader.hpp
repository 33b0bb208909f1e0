#pragma once
#include <string>
#include <vector>
#include "base/core/async.hpp"
#include "services/match_store/artifact_refs.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/match_index.hpp"
#include "services/match_store/migration_journal.hpp"
#include "services/match_store/review_cache.hpp"

namespace tarnivel::match_store {

// Something made ready for the database, and whose it is.
template <class T>
struct LegacyItem {
    std::string account_key;
    std::int64_t game_id;
    T content;
};
struct SourcedDocument {
    std::string source;
    CanonicalDocument document;
};
struct DatedArtifact {
    ArtifactRef ref;
    std::int64_t created_at;
};

struct LegacyData {
    std::string default_account{legacy_unbound_account};  // whose the files are that name nobody
    std::string history_source;
    std::vector<LegacyItem<MatchIndexEntry>> summaries;
    std::vector<LegacyItem<SourcedDocument>> documents;
    std::vector<LegacyItem<ReviewCacheEntry>> reviews;
    std::vector<LegacyItem<DerivedProduct>> products;
    std::vector<LegacyItem<DatedArtifact>> artifacts;
};

// All that earlier releases kept in files. What can't be read is told in the report.
Result<> read_legacy_data(const Scope& scope, MigrationReport& report, LegacyData& data);

}
