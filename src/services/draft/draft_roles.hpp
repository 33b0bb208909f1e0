#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// The position that the client has assigned in a draft: "TOP", "JUNGLE", "MID", "ADC" or "SUPPORT".
namespace tarnivel::draft {

std::optional<std::string_view> normalize_draft_role(std::string_view text);
std::optional<std::string_view> local_player_assigned_position(const Json& session);

}
