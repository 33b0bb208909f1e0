#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "services/lcu/sgp.hpp"
#include "services/match_store/canonical_matches.hpp"

// The details of finished matches: everything about all players, in the League client's shape.
namespace tarnivel::match_history {

struct MatchDetail {
    Json detail;
    std::string source;  // "sgp", "lcu", or how the stored copy was labelled
    std::string puuid;   // the player for whom it was asked; may be empty
    bool from_cache = false;
    std::optional<std::string> warning;  // why a better source didn't answer
};

// A copy that came from the match history service counts as final. Else that service is asked, then any other copy
// taken, and only then the client asked. What was fetched is stored, so that it is fetched once. The error's text is
// for the player.
Result<MatchDetail> fetch_match_detail(lcu::ClientLink& link, const Scope& scope, std::int64_t game_id);

// What pages get: the detail with the match's context and everybody's scores.
Json attach_match_impact(const MatchDetail& match);

// From the service alone, as it answered. Nothing when there are no credentials, or when another account's client has
// come meanwhile.
lcu::SgpResult<std::optional<Json>> fetch_authoritative_sgp_detail(lcu::ClientLink& link, const Scope& scope,
                                                                   std::int64_t game_id);

// --- Stored details. A record that names the player alone, as the client's history has them, is none. ---

using match_store::CanonicalRecord;

// From the database, else from older files.
std::optional<CanonicalRecord> lookup_match_detail_cache(std::int64_t game_id, std::string_view puuid);

// With the match's row in the player's list, if he took part in it, and what is computed from the match. Failures are
// only logged; the context says in the log on which way the detail came.
void persist_match_detail(std::int64_t game_id, const Json& detail, std::string_view puuid, std::string_view source,
                          std::string_view context);

}
