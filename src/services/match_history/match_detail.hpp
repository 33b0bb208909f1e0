#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "services/lcu/sgp.hpp"
#include "services/match_history/lcu_timeline_source.hpp"
#include "services/match_history/match_detail_cache.hpp"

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
Json attach_match_impact(MatchDetail match);

// From the service alone, as it answered. Nothing when there are no credentials, or when another account's client has
// come meanwhile.
lcu::SgpResult<std::optional<Json>> fetch_authoritative_sgp_detail(lcu::ClientLink& link, const Scope& scope,
                                                                   std::string_view puuid, std::int64_t game_id);

// The match's timeline. What is computed from it and the stored details is stored with them.
Result<FetchedTimeline> fetch_match_timeline(lcu::ClientLink& link, const Scope& scope, std::int64_t game_id);

}
