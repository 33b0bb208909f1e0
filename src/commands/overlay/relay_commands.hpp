#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"
#include "services/bridge/webview_events.hpp"

namespace tarnivel::commands {

// The commands by which pages send an event to the native side, which answers or passes it on.
void add_relay_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                        const bridge::WebviewEvents& events);

}
