#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/match_store/canonical_matches.hpp"

namespace tarnivel::lcu {
struct ClientLink;
}

// The official timelines of finished matches, from the cheapest source that has them: the match database, older cache
// files, the match history service, the League client. What was fetched is stored, so that it is fetched once. A
// timeline without frames is none.
namespace tarnivel::match_history {

struct FetchedTimeline {
    Json timeline;
    std::string source;
    bool from_cache = false;
    std::optional<std::string> first_failure;  // of a source that was asked before the one that answered
};

// Without any answer the error is the first failure that was met.
Result<FetchedTimeline> fetch_timeline_from_sources(lcu::ClientLink& link, const Scope& scope, std::int64_t game_id);

// Without asking anybody: from the database, else from the files that an earlier release or this one has written, else
// from a recording.
std::optional<match_store::CanonicalRecord> load_stored_timeline(std::int64_t game_id, std::string_view puuid);

// An entry of the match list with what its match's timeline tells about the player, or with the reason why nothing
// does. Nothing is fetched during a game: the entry then stays as it is.
Json fetch_timeline_with_sgp_refresh(lcu::ClientLink& link, const Scope& scope, const Json& entry, const Json& detail,
                                     std::string_view puuid);

}
