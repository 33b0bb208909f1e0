#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

// Whether a review's payload may be used: whole in itself, and of the account that plays now.
namespace tarnivel::commands {

Json validate_payload(const Json& payload);  // "ok", and what that rests on
bool is_payload_of(const Json& payload, std::string_view account);
Json account_binding_changed_result();

// The exact match's detail is worth being asked for once more: it's the right one, but doesn't tell the player's role.
// The refreshed one is better if it does. Both take the detail as pages get it.
bool needs_role_refresh(const Json& detail, std::int64_t game_id, std::string_view puuid);
bool has_refreshed_role(const Json& detail, std::int64_t game_id, std::string_view puuid);

}
