#pragma once
#include "services/settings/settings.hpp"

// How large the user likes the texts of a draft's overlays: 0.85 to 1.2.
namespace tarnivel::settings {

inline constexpr double least_pregame_scale = 0.85, largest_pregame_scale = 1.2;

double pregame_font_scale(const Json& visual_config);
double pregame_visual_scale(const Settings& settings);

}
