#pragma once
#include <optional>
#include <string_view>
#include "services/settings/settings.hpp"

// Which overlays the user wants: twelve switches by their ids.
namespace tarnivel::settings {

Json read_overlay_toggles(const Settings& settings);

// The draft panels that may stand in windows of their own, by their places in the main overlay. Nothing for any other
// switch.
std::optional<int> standalone_draft_panel(std::string_view toggle_id);
std::string_view draft_panel_toggle(int panel);

// The stored switches after the change, or null when there is no such one.
Result<Json> set_overlay_toggle(Settings& settings, std::string_view id, bool enabled);

}
