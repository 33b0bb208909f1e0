#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include "services/match_store/canonical_matches.hpp"

// Details of finished matches that were fetched before; they never change. What names the player alone, like the rows
// of the client's history, is no detail: it is neither stored nor found.
namespace tarnivel::match_history {

using match_store::CanonicalRecord;

// From the database, else from the files that this release or an earlier one has written, else from a recording.
std::optional<CanonicalRecord> lookup_match_detail_cache(std::int64_t game_id, std::string_view puuid);

// With the match's row in the player's list, if he took part in it, and what is computed from the match. Failures are
// only logged; the context says in the log on which way the detail came.
void persist_match_detail(std::int64_t game_id, const Json& detail, std::string_view puuid, std::string_view source,
                          std::string_view context);

// The same for many, whose rows the caller stores.
void persist_match_details_batch(std::span<const Json> details, std::string_view puuid, std::string_view source);

}
