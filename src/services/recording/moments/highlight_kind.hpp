#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/text.hpp"

namespace tarnivel::recording {

// What a reminder's conditions warn of, where that is something that may end in a fight: the enemy jungler in a lane
// ("top", "mid", "bot"), or an enemy who roams, by his position ("TOP", "MID", "SUPPORT"). None when they speak of
// several.
std::optional<std::string> highlight_kind_for_conditions(const Json& rule);

inline bool is_lane_highlight(std::string_view kind) { return one_of(kind, {"top", "mid", "bot"}); }
inline bool is_roam_highlight(std::string_view kind) { return one_of(kind, {"TOP", "MID", "SUPPORT"}); }

}
