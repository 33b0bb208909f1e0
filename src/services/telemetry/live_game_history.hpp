#pragma once
#include <string_view>
#include "base/core/json.hpp"

// The player's own recorded games, as they were played.
namespace tarnivel::telemetry {

Result<Json> list_live_history(std::string_view account_key, std::string_view user_scope_key);

// What the query asks of one game: an overview, events, coach notes or the state over a time.
Result<Json> read_live_history_window(std::string_view account_key, std::string_view user_scope_key, const Json& query);

}
