#include "commands/overlay/build_overlay_commands.hpp"
#include "base/core/text.hpp"
#include "services/draft/build_plan/plan_runtime.hpp"
#include "services/overlays/content/build_preferences.hpp"

namespace tarnivel::commands {

static Result<> check_window(const CommandCall& call, Words allowed = {"main"}) {
    return one_of(call.window.label(), allowed) ? Result<>() : fail("build_overlay_not_allowed");
}

void add_build_overlay_commands(CommandRegistry& registry, const settings::Settings& settings,
                                overlays::BuildPreferences& preferences) {
    registry.add("build_plan_get_snapshot", [](CommandCall& call) -> Result<Json> {
        TRY(check_window(call, {"main", "overlay-build"}));
        return call.application.managed().get<draft::BuildPlanRuntime>().build_overlay_snapshot();
    });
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
