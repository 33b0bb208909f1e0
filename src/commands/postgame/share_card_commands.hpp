#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::settings {
class Settings;
}

namespace tarnivel::commands {

// A match as a picture that a page has drawn, into a file or to be pasted somewhere
void add_share_card_commands(CommandRegistry& registry, const settings::Settings& settings);

}
