#include "services/companion/window_shell.hpp"
#include "base/core/missing.hpp"
#include "platform/web_view/application.hpp"
#include "services/companion/companion_windows.hpp"
#include "services/companion/runtime_store.hpp"
#include "services/lcu/client_link.hpp"

namespace tarnivel::companion {

namespace {

CompanionWindows& windows_of(const bridge::ServiceContext& context) {
    return context.application.managed().get<CompanionWindows>();
}

}

void open_companion_at_startup(const bridge::ServiceContext& context) {
    if (companion_native_window_auto_open_enabled())
        windows_of(context).open_soon("companion could not be opened at start");
}

void leave_companion_with_user(const bridge::ServiceContext& context) {
    windows_of(context).hide_from_other_user();
    store_forget_user(companion_runtime_store(context.bridge));
}

void admit_companion_user(const bridge::ServiceContext& context) {
    store_admit_user(companion_runtime_store(context.bridge));
}

void show_game_connection(const bridge::ServiceContext& context, bool connected) {
    store_presence_client_connection(companion_runtime_store(context.bridge), connected);
}

void show_game_phase(const bridge::ServiceContext& context, const lcu::PhaseReport& report) {
    RuntimeStore& store = companion_runtime_store(context.bridge);
    store_presence_client_phase(store, report.phase, report.effective_phase, report.in_game);
    store_presence_gameflow(store, report.effective_phase, report.in_game);
}

void follow_companion_shortcut(const bridge::ServiceContext&, std::string_view) { missing<"companion: shortcuts">(); }

}
