#pragma once
#include "base/core/json.hpp"

// Orders of match lists, for a stable sort: true when the first record comes before the second. Numbers may be texts.
namespace tarnivel {

bool newest_match_first(const Json& a, const Json& b);
bool newest_match_first_by_id_keys(const Json& a, const Json& b);  // for records of the list itself, also old ones
bool newest_match_first_strict(const Json& a, const Json& b);      // texts count as nothing
bool most_games_first(const Json& a, const Json& b);               // of players met, then by matches won

}
