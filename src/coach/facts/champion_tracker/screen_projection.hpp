#pragma once
#include <array>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/map_geometry.hpp"

namespace tarnivel::coach {

// Where a champion stands whom the minimap doesn't show: by his health bar on the screen, and the part of the map that
// the screen shows. Only of the player's own team.
std::optional<MapPoint> project_health_bar_anchor(const Json& evidence, std::string_view champion_key,
                                                  std::string_view self_key, const Json& calibration);

using Box = std::array<double, 4>;  // left, top, right, bottom
std::optional<Box> evidence_box(const Json& value);
// Whether the screen shows this place
bool point_in_camera_view(const Json& evidence, MapPoint point);

}
