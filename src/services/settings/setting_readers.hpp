#pragma once
#include <string_view>
#include "services/settings/settings.hpp"

// What several areas ask of the player's settings. Nothing is kept: each call reads the document as it is now.
namespace tarnivel::settings {

// The built-in reminders that can be switched off: "resources", "returns", "flash", "opening", "opponents", "supply".
bool system_reminder_enabled(const Settings& settings, std::string_view id);

}
