#include "commands/companion/session_commands.hpp"
#include "services/companion/companion_windows.hpp"
#include "services/companion/shortcut_route.hpp"

namespace tarnivel::commands {

void add_session_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    companion::RuntimeStore& store = companion::companion_runtime_store(context.bridge);
    registry.add("companion_session_get_state", [&store](CommandCall&) { return store.to_json(); });
    registry.add("companion_session_patch_transport", [&store](CommandCall& call) {
        companion::store_patch_session_transport(store, call["payload"]);
        return store.to_json();
    });
    registry.add("companion_session_apply_gateway_outcome", [&store](CommandCall& call) {
        companion::store_session_apply_gateway_outcome(store, call["payload"]);
        return store.to_json();
    });
    registry.add("companion_session_route_shortcut", [&store](CommandCall& call) {
        companion::store_session_route_shortcut(store, call.text("intent"), call["payload"]);
        return store.to_json();
    });
    registry.add("companion_recording_material_patch", [&store](CommandCall& call) {
        companion::store_recording_material_patch(store, call["payload"]);
        return store.to_json();
    });
    registry.add("companion_export_live_feed", [](CommandCall& call) {
        return call.application.managed().get<companion::CompanionWindows>().complete(
            Json::object({{"success", false},
                          {"enabled", false},
                          {"reason", "flag_disabled"},
                          {"requiredFlag", "TARNIVEL_COMPANION_LIVE_FEED_EXPORT_ENABLED"},
                          {"localOnly", true},
                          {"noUpload", true}}));
    });
}

}
