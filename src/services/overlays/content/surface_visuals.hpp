#pragma once
#include <array>
#include <optional>
#include <string_view>
#include "services/settings/settings.hpp"

// The panels of the main overlay, and how the user has set each of them.
namespace tarnivel::overlays {

inline constexpr std::array<std::string_view, 15> workspace_surfaces{
    "quest-log",          "live-guidance",   "status-light",   "voice-control",         "voice-caption",
    "mayhem-build",       "mainline-reader", "mainline-panel", "objective-timers",      "flash-timers",
    "lane-return-timers", "coach-timers",    "fact-notices",   "enemy-skill-reference", "starter-reference"};
inline constexpr std::string_view economy_surface = "economy-panel";  // has a window of its own

bool is_workspace_surface(std::string_view id);

std::optional<double> surface_visual_scale(const settings::Settings& settings, std::string_view surface);
bool surface_visual_visible(const settings::Settings& settings, std::string_view surface);

}
