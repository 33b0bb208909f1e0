/*
 * Offers the main window one command that hands its parsed request to the onboarding store and
 * returns the resulting state.
 */
#include "commands/settings/onboarding_commands.hpp"
#include "services/settings/onboarding_tips_store.hpp"

namespace tarnivel::commands {

void add_onboarding_commands(CommandRegistry& registry) {
    registry.add("onboarding_tips_state", [](CommandCall& call) -> Result<Json> {
        if (call.window.label() != "main") return fail("onboarding_main_window_only");
        const auto request = TRY(settings::parse_onboarding_request(call["payload"]));
        const auto state = TRY(settings::onboarding_store_request(TRY(settings::onboarding_store_path()), request));
        // The state can write itself only through a JsonWriter here, so its text is parsed again
        // into the Json a command returns.
        JsonWriter writer;
        state.write(writer);
        return parse_json(writer.text());
    });
}

}
