/*
 * Passes what happens in the rest of the program (start, change of user, game phases, shortcuts)
 * on to the companion's windows, panels and record. The functions keep no state of their own: they
 * find the managed objects and the store through the context. Where a function touches both
 * windows and record, the order of its calls matters.
 */
#include "services/companion/window_shell.hpp"
#include "base/core/log.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/companion/companion_panels.hpp"
#include "services/companion/companion_windows.hpp"
#include "services/companion/presence_gate.hpp"
#include "services/companion/runtime_store.hpp"
#include "services/companion/screen_picker.hpp"
#include "services/lcu/client_link.hpp"

namespace tarnivel::companion {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::shortcuts"};

CompanionWindows& windows_of(const bridge::ServiceContext& context) {
    return context.application.managed().get<CompanionWindows>();
}

}

void open_companion_at_startup(const bridge::ServiceContext& context) { windows_of(context).come_back(); }

// The windows are hidden before the record is emptied, so they aren't on view while the last
// user's data goes.
void leave_companion_with_user(const bridge::ServiceContext& context) {
    windows_of(context).hide_from_other_user();
    static_cast<void>(close_screen_picker(context));  // fails where there is none
    store_forget_user(companion_runtime_store(context.bridge));
}

// The other way round from leaving: the record admits the user before his windows return.
void admit_companion_user(const bridge::ServiceContext& context) {
    store_admit_user(companion_runtime_store(context.bridge));
    windows_of(context).come_back();
}

void show_game_connection(const bridge::ServiceContext& context, bool connected) {
    store_presence_client_connection(companion_runtime_store(context.bridge), connected);
}

void show_game_phase(const bridge::ServiceContext& context, const lcu::PhaseReport& report) {
    // Two steps in the store: the first gets the reported and the effective phase, the second just
    // the effective one.
    RuntimeStore& store = companion_runtime_store(context.bridge);
    store_presence_client_phase(store, report.phase, report.effective_phase, report.in_game);
    store_presence_gameflow(store, report.effective_phase, report.in_game);
}

void call_persona(const bridge::ServiceContext& context, const PersonaCall& call) {
    // An empty reason means that the persona may come. Otherwise no window opens and the pages
    // hear nothing.
    const std::string reason = companion_runtime_store(context.bridge).read(reason_not_to_come);
    if (!reason.empty())
        return log::info(target, "input_hook: companion persona shortcut suppressed by native presence gate",
                         {{"action", call.action}, {"name", call.name}, {"reason", reason}});
    windows_of(context).open_soon("companion could not be called", call.persona);
    bridge::emit_to_all(context.application, "shortcut-triggered", call.name);
}

void open_companion_chat(const bridge::ServiceContext& context) {
    context.application.managed().get<CompanionPanels>().visibility.open_for_typing_soon();
}

}
