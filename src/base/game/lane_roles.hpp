#pragma once
#include <optional>
#include <span>
#include <string_view>
#include "base/game/roles.hpp"

// Positions and lanes under the names that documents give them. A role is one of "TOP", "JUNGLE", "MID", "ADC" and
// "SUPPORT"; a lane one of "top", "mid" and "bot". Whole texts count, in any case and with blanks around.
namespace tarnivel {

// The label of match_role_named(), where a text is needed
std::optional<std::string_view> normalize_role(std::string_view text);
std::optional<std::string_view> normalize_role_text(std::string_view text);  // no Chinese names

std::optional<std::string_view> normalize_lane(std::string_view text);
std::optional<std::string_view> role_lane_word(MatchRole role);  // the lane that a role plays in
inline std::optional<std::string_view> role_lane_word(std::string_view role) {
    return role_lane_word(match_role_named(role));
}
std::span<const MatchRole> roles_beside(MatchRole role);  // all who play in his lane, and he; nobody for a jungler
std::span<const std::string_view> lane_role_codes(std::string_view lane);
std::string_view lane_label_zh(std::string_view lane);

}
