#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// A row of the player's match list: one match as he played it.
namespace tarnivel::match_history {

// Out of the match's details and, if it is stored, its timeline
Json build_local_match_record(const Json& detail, std::string_view puuid);

// A stored row, completed with what details and timeline tell where they are stored.
Json enrich_local_match_entry(const Json& entry, std::string_view puuid);

// For who knows the match and not the list.
std::optional<Json> local_match_record_for_game(std::string_view account_key, std::int64_t game_id);

}
