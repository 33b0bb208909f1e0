#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

inline constexpr std::string_view highlight_pack_description = "来自 Tarnivel 精彩提醒";

// A stored rule that proved itself in a match, as a pack that another player can take over. Nothing for rules that hold
// for one match only, teach, have branches, or warn of no fight.
std::optional<Json> rule_highlight_pack(const Json& rule);

}
