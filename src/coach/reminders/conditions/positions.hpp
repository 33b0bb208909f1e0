#pragma once
#include <optional>
#include <string_view>
#include "base/game/map_geometry.hpp"
#include "coach/reminders/conditions/condition_context.hpp"

// Where the players of a match are, as far as the coach has seen it, and in which parts of the map that is.
namespace tarnivel::coach {

std::optional<MapPoint> map_point_of(const Json& record);                    // its x and y
std::optional<MapPoint> self_map_position(const ConditionContext& context);  // while the player lives

// "lower_half", "upper_half" or "enemy_half"; unknown near the line between
Truth is_in_area(MapPoint point, std::string_view area, std::string_view team);
Truth ally_is_in_area(std::string_view position, std::string_view area, const ConditionContext& context);

// "upper" or "lower": the half that the player's own jungler is in, and the one of a lane
std::optional<std::string_view> allied_jungler_half(const ConditionContext& context);
std::optional<std::string_view> lane_half(std::string_view lane);

// The only enemy on this position: "TOP" … "SUPPORT"
const LivePlayer* find_enemy_at(std::string_view position, const ConditionContext& context);

}
