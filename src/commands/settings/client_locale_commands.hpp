#pragma once
#include <functional>
#include "commands/dispatch/command_handler.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::commands {

// `changed` brings native texts into the new language before the pages hear of it.
void add_client_locale_commands(CommandRegistry& registry, settings::Settings& settings, std::function<void()> changed);

}
