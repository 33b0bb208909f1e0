#pragma once
#include <filesystem>
#include <string_view>
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// The program's start at sign-in, which only an installed copy may set up: nothing when the executable isn't the one
// that the installation of this product names.
Result<std::optional<bool>> launches_on_startup(std::string_view product, const std::filesystem::path& executable);
Result<bool> set_launch_on_startup(std::string_view product, const std::filesystem::path& executable, bool enabled);

void add_launch_on_startup_commands(CommandRegistry& registry);

}
