/*
 * Registers quest_debug_emit_event with a handler that ignores its call and answers with a
 * failure.
 */
#include "commands/program/developer_commands.hpp"

namespace tarnivel::commands {

void add_developer_commands(CommandRegistry& registry) {
    registry.add("quest_debug_emit_event",
                 [](CommandCall&) -> Result<Json> { return fail("quest_debug_unavailable_in_release"); });
}

}
