/*
 * Lets pages read the health and the visual evidence of the sidecar and restart it, by passing
 * each call to its manager.
 */
#include "commands/program/sidecar_commands.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::commands {

// Looks the manager up anew for each call. When it is absent, TRY in the handlers returns this
// failure before the pointer is used.
static Result<sidecar::SidecarManager*> sidecar_of(const CommandCall& call) {
    if (auto* manager = call.application.managed().find<sidecar::SidecarManager>()) return manager;
    return fail("ostrel manager not initialised");
}

void add_sidecar_commands(CommandRegistry& registry) {
    registry.add("ostrel_get_health", [](CommandCall& call) -> Result<Json> {
        return TRY(sidecar_of(call))
        ->health_payload();
    });
    registry.add("ostrel_get_state", [](CommandCall& call) -> Result<Json> {
        return TRY(sidecar_of(call))
        ->visual_evidence();
    });
    registry.add("ostrel_restart", [](CommandCall& call) -> Result<Json> {
        return TRY(sidecar_of(call))
        ->restart(call.scope);
    });
}

}
