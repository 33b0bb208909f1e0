#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// Scenes of a finished match as videos of their own, filmed from its replay: made, followed, checked, kept and saved.
void add_clip_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
