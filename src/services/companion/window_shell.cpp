#include "services/companion/window_shell.hpp"
#include "base/core/missing.hpp"
#include "platform/web_view/application.hpp"
#include "services/companion/companion_windows.hpp"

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

void show_game_phase(const bridge::ServiceContext&, const std::string&, bool) { missing<"companion: presence">(); }

void show_game_connection(const bridge::ServiceContext&, bool) { missing<"companion: connection to the client">(); }

void follow_companion_shortcut(const bridge::ServiceContext&, std::string_view) { missing<"companion: shortcuts">(); }

}
