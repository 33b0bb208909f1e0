#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::overlays {
class BuildPreferences;
}
namespace tarnivel::settings {
class Settings;
}

namespace tarnivel::commands {

// The player sets the build overlay up in the main window alone.
void add_build_overlay_commands(CommandRegistry& registry, const settings::Settings& settings,
                                overlays::BuildPreferences& preferences);

}
