#include "services/companion/presence_steps.hpp"
#include "platform/tracker/window_events.hpp"
#include "platform/web_view/application.hpp"
#include "services/companion/companion_windows.hpp"
#include "services/companion/runtime_store.hpp"
#include "services/companion/screen_store.hpp"
#include "services/companion/window_layers.hpp"

namespace tarnivel::companion {

namespace {

class MachineSignals final : public PresenceSignals {
public:
    std::vector<ProcessEntry> started(const GameCatalog& catalog) override {
        return starts_.look(names_of_games(catalog));
    }
    bool have_windows_changed() override {
        const Scope at_once = Scope().within(0ms);
        return windows_ && (*windows_)->wait(at_once).has_value();
    }

private:
    ProcessStarts starts_;
    Result<std::unique_ptr<WindowEvents>> windows_ = WindowEvents::open();
};

}

PresenceSteps presence_steps(const bridge::ServiceContext& context) {
    RuntimeStore& store = companion_runtime_store(context.bridge);
    return {
        .gate = [&store] { return store.read(presence_gate); },
        .listen = [] { return std::make_unique<MachineSignals>(); },
        .refresh = [&store](std::string_view reason) { return store_presence_refresh(store, PresenceSight(), reason); },
        .scan_processes =
            [&store](std::string_view reason) { return store_presence_process_scan(store, PresenceSight(), reason); },
        .refresh_window_catalog = [&store](std::string_view reason) { store_window_catalog_refresh(store, reason); },
        .apply_layers =
            [context](std::string_view reason) {
                apply_companion_window_layers(context, reason);
                context.application.managed().get<CompanionWindows>().follow_monitors();
            },
        .publish =
            [&store](const PresenceWorkerState& state) {
                store_patch_session_transport(store, state.transport_patch());
            },
    };
}

}
