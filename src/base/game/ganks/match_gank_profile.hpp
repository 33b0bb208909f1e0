#pragma once
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// How the two junglers of a finished match ganked in its first 14 minutes: who caught whom, in which lane and when.
namespace tarnivel {

inline constexpr std::string_view gank_profile_schema = "gank_profile_v1";

// "participantRows", one for each player, and the "gameRow". Fails with what the documents lack.
Result<Json> build_match_gank_profile(const Json& detail, const Json& timeline);

// Tells whether a stored profile was made from these documents, by their texts, and by today's rules
std::string gank_profile_cache_key(std::string_view detail, std::string_view timeline);

// The match itself, without what its source has wrapped around it
const Json& unwrapped_match(const Json& document);

}
