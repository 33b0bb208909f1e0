#pragma once
#include <filesystem>
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// Whether the desktop starts this very program when the user signs in.
Result<bool> launches_on_startup(const std::filesystem::path& executable);
Result<bool> set_launch_on_startup(const std::string& title, const std::filesystem::path& executable, bool enabled);

void add_launch_on_startup_commands(CommandRegistry& registry);

}
