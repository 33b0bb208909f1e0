#include "services/companion/presence_steps.hpp"
#include "base/core/missing.hpp"
#include "services/companion/runtime_store.hpp"
#include "services/companion/window_layers.hpp"

namespace tarnivel::companion {

PresenceSteps presence_steps(const bridge::ServiceContext& context) {
    RuntimeStore& store = companion_runtime_store(context.bridge);
    return {
        .gate = [] { return missing<"companion: gates that stop it", PresenceGate>(); },
        .started = [starts = std::make_shared<ProcessStarts>()](
                       const GameCatalog& catalog) { return starts->look(names_of_games(catalog)); },
        .refresh = [&store](std::string_view reason) { return store_presence_refresh(store, PresenceSight(), reason); },
        .scan_processes =
            [&store](std::string_view reason) { return store_presence_process_scan(store, PresenceSight(), reason); },
        .refresh_window_catalog = [](std::string_view) -> Result<> {
            return missing<"companion: catalogue of windows">();
        },
        .apply_layers = [context](std::string_view reason) { apply_companion_window_layers(context, reason); },
        .publish =
            [&store](const PresenceWorkerState& state) {
                store_patch_session_transport(store, state.transport_patch());
            },
    };
}

}
