#pragma once
#include <cstdint>
#include <functional>
#include <set>
#include <span>
#include <string_view>
#include "base/core/json.hpp"

// The matches of an account that can be looked back at: the list has them, and they are stored with all their players.
// To list them is no use that would keep them from being cleaned up.
namespace tarnivel::match_store {

Result<std::set<std::int64_t>> whole_matches(std::string_view account_key);

// Visits them in this order, each with what the list has of it and the "endOfGameResult" that the whole match tells. A
// damaged one comes without that.
Result<> read_whole_matches(std::string_view account_key, std::span<const std::int64_t> games,
                            const std::function<void(std::int64_t game_id, Json summary)>& visit);

}
