#include "commands/companion/presence_commands.hpp"
#include "services/companion/game_catalog_input.hpp"
#include "services/companion/presence_worker.hpp"
#include "services/companion/runtime_store.hpp"
#include "services/companion/window_layers.hpp"

namespace tarnivel::commands {

namespace {

using companion::PresenceWorker;
using companion::RuntimeStore;

std::string_view reason_of(const CommandCall& call, std::string_view usual) {
    return companion::trim_or(call.text("reason"), usual);
}

Json answer(const companion::PresenceWorkerState& worker, const RuntimeStore& store) {
    return Json::object({{"success", true}, {"worker", worker.to_json()}, {"snapshot", store.to_json()}});
}

Result<Json> start_worker(const CommandCall& call, PresenceWorker& worker, RuntimeStore& store, Clock& clock) {
    if (!call["gameCatalog"].is_null())
        companion::store_presence_native_worker_start(
            store, TRY(companion::build_game_catalog(call["gameCatalog"], clock.unix_ms_u64())),
            "presence_native_worker_game_catalog_configured");
    const auto interval = [&](std::string_view key) { return call[key].as_u64().value_or(0); };
    const auto [already_running, state] =
        worker.start({.presence_interval_ms = interval("presenceIntervalMs"),
                      .watchdog_interval_ms = interval("processWatchdogIntervalMs"),
                      .catalog_interval_ms = interval("windowCatalogIntervalMs"),
                      .refresh_window_catalog = call["refreshWindowCatalog"].as_bool() != false},
                     reason_of(call, "manual_presence_native_worker_start"));
    Json started = answer(state, store);
    started.set("alreadyRunning", already_running);
    return started;
}

}

void add_presence_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    RuntimeStore& store = companion::companion_runtime_store(context.bridge);
    auto& worker = context.application.managed().get<PresenceWorker>();

    registry.add("companion_presence_native_worker_start",
                 [&](CommandCall& call) { return start_worker(call, worker, store, context.bridge.clock()); });
    registry.add("companion_presence_native_worker_stop", [&](CommandCall& call) {
        return answer(worker.stop(reason_of(call, "manual_presence_native_worker_stop")), store);
    });
    registry.add("companion_presence_native_worker_get_state",
                 [&](CommandCall&) { return answer(worker.state(), store); });
    registry.add("companion_presence_refresh", [&store, context](CommandCall& call) {
        const std::string_view reason = reason_of(call, "manual_presence_refresh");
        companion::store_presence_refresh(store, companion::PresenceSight(), reason);
        companion::apply_companion_window_layers(context, reason);
        return store.to_json();
    });
}

}
