#include "commands/overlay/build_overlay_commands.hpp"
#include "services/overlays/content/build_preferences.hpp"

namespace tarnivel::commands {

static Result<> check_window(const CommandCall& call) {
    return call.window.label() == "main" ? Result<>() : fail("build_overlay_not_allowed");
}

void add_build_overlay_commands(CommandRegistry& registry, const settings::Settings& settings,
                                overlays::BuildPreferences& preferences) {
    registry.add("build_overlay_get_preferences", [&settings](CommandCall& call) -> Result<Json> {
        TRY(check_window(call));
        return overlays::load_build_overlay_preferences(settings);
    });
    registry.add("build_overlay_update_preferences", [&preferences](CommandCall& call) -> Result<Json> {
        TRY(check_window(call));
        return preferences.save_build_overlay_preferences(call["payload"]);
    });
}

}
