#pragma once
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

// The player's own recorded matches, as they were played. All of this reads files.
namespace tarnivel::recording {

// The latest ones, newest first: "client_live_history_v1"
Json list_live_history(std::string_view account_key, std::string_view user_scope_key);

// What was recorded of one of them, and where its video shows it: "client_live_history_window_v1"
Result<Json> read_live_history_window(const Scope& scope, std::string_view account_key, std::string_view user_scope_key,
                                      const Json& query);

}
