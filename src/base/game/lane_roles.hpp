#pragma once
#include <optional>
#include <span>
#include <string_view>

// Positions and lanes under the names that documents give them. A role is one of "TOP", "JUNGLE", "MID", "ADC" and
// "SUPPORT"; a lane one of "top", "mid" and "bot". Whole texts count, in any case and with blanks around.
namespace tarnivel {

std::optional<std::string_view> normalize_role(std::string_view text);       // Chinese names too
std::optional<std::string_view> normalize_role_text(std::string_view text);  // what the game itself writes
inline bool is_known_role(std::string_view text) { return normalize_role(text).has_value(); }

std::optional<std::string_view> normalize_lane(std::string_view text);
std::optional<std::string_view> role_lane_word(std::string_view role);  // the lane that a role plays in
std::span<const std::string_view> lane_role_codes(std::string_view lane);
std::string_view lane_label_zh(std::string_view lane);

}
