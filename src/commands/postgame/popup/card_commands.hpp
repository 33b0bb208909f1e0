#pragma once
#include <functional>
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/webview_events.hpp"

namespace tarnivel::commands {

// All that the card's page asks for, in one command: its buttons, and what the player thinks of the review. Needs the
// managed `ReviewCard`.
void add_review_card_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                              const bridge::WebviewEvents& events, std::function<Result<>()> show_main_window);

}
