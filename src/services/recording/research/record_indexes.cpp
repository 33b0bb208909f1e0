/*
 * Hands out record indexes and builds one only if none is kept that fits the file's present
 * fingerprint. stored_record_indexes keeps them in the match database, remembered_record_indexes
 * in memory shared by the process and guarded by a lock. Both return a function that holds the
 * scope and request by reference, so these must live as long as it is used.
 */
#include "services/recording/research/record_indexes.hpp"
#include <map>
#include "base/core/atomic_file.hpp"
#include "services/match_store/derived_products.hpp"

namespace tarnivel::recording {

namespace {

using SharedIndex = std::shared_ptr<const RecordIndex>;

// Holds one match at a time, so memory doesn't grow with the number of matches looked at.
struct RememberedMatch {
    std::pair<std::string, std::int64_t> match;  // the account, and the game
    std::map<fs::path, SharedIndex> indexes;
};
Guarded<RememberedMatch> remembered;

SharedIndex remembered_index(const ResearchRequest& request, const fs::path& file) {
    const auto last = remembered.lock();
    const std::pair match(request.account, request.game_id);
    // Asking for another match drops the indexes of the last one. Those already handed out live on
    // through their shared pointers.
    if (last->match != match) *last = {match, {}};
    const auto found = last->indexes.find(file);
    return found == last->indexes.end() ? nullptr : found->second;
}

void remember(const ResearchRequest& request, const fs::path& file, SharedIndex index) {
    const auto last = remembered.lock();
    // The index was built without the lock, and another match may have taken the place since. It
    // is then not kept, so that files of two matches never mix.
    if (last->match == std::pair(request.account, request.game_id)) last->indexes[file] = std::move(index);
}

// One that is damaged, or of another state of the file, counts as none.
SharedIndex stored_index(const ResearchRequest& request, std::string_view consumer, const ResearchSource& source,
                         const SourceFingerprint& fingerprint) {
    const auto document = match_store::read_derived_product(request.account, request.game_id, consumer);
    if (!document || !*document) return {};
    auto index = RecordIndex::read(**document);
    // The fingerprint goes first: is_sound measures the lines against the size in it, which is
    // then also the size of the file.
    if (!index || index->fingerprint != fingerprint || !index->is_sound(source)) return {};
    return std::make_shared<const RecordIndex>(*std::move(index));
}

}

RecordIndexes stored_record_indexes(const Scope& scope, const ResearchRequest& request) {
    return [&](const RecordedSession& session, const ResearchSource& source,
               const fs::path& file) -> Result<SharedIndex> {
        const SourceFingerprint fingerprint = TRY(source_fingerprint(file));
        // Session and source together name the product, so the sources of one session don't
        // overwrite each other.
        const std::string consumer = fmt::format("review_record_index:{}:{}", session.id(request), source.name);
        if (auto index = stored_index(request, consumer, source, fingerprint)) return index;
        const auto index = std::make_shared<const RecordIndex>(TRY(build_record_index(scope, file, request, source)));
        const auto stored = match_store::store_derived_product(
            request.account, request.game_id,
            {consumer, "review_record_index_v2", index->source_sha256, match_store::encode_blob(index->json())});
        // An index that can't be stored fails the request, although it was built.
        if (!stored) return fail("review_index_persist_failed");
        return index;
    };
}

RecordIndexes remembered_record_indexes(const Scope& scope, const ResearchRequest& request) {
    return [&](const RecordedSession&, const ResearchSource& source, const fs::path& file) -> Result<SharedIndex> {
        // A changed file falls through to a new build, which replaces the old index under the same
        // path. A file that can't be fingerprinted fails instead.
        if (auto index = remembered_index(request, file))
            if (TRY(source_fingerprint(file)) == index->fingerprint) return index;
        auto index = std::make_shared<const RecordIndex>(TRY(build_record_index(scope, file, request, source)));
        remember(request, file, index);
        return index;
    };
}

void forget_record_indexes() { *remembered.lock() = {}; }

}
