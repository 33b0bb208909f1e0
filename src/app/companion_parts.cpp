/*
 * Builds the companion's objects, hands them to the application's managed objects and starts the
 * tasks that follow its state. The runtime store found through the bridge is what they share: the
 * windows and workers are built around it, and the follower tasks wait on it to silence the voice
 * or tell the windows of a change. make_companion sets the order, since later parts are given
 * earlier ones.
 */
#include "app/companion_parts.hpp"
#include "coach/voice/draft_summary_voice.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/companion/companion_panels.hpp"
#include "services/companion/companion_windows.hpp"
#include "services/companion/native_desktop.hpp"
#include "services/companion/presence_steps.hpp"
#include "services/companion/second_window_worker.hpp"
#include "services/companion/session_listener.hpp"
#include "services/companion/window_layers.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/voice/voice_input.hpp"

namespace tarnivel::app {

namespace {

std::optional<std::string> signed_in_user(const settings::Settings& settings) {
    // Without a runtime token nobody counts as signed in, even if a session is still stored in the
    // settings.
    if (!settings::runtime_auth_token(settings)) return {};
    return settings::session_identity(*settings.read_setting_value("authSession"));
}

// Nobody may be heard any longer than the companion may listen. To close a microphone can take a while.
void keep_from_listening(const Scope& scope, companion::RuntimeStore& store, voice::GameVoice& voice) {
    while (store.wait_for_silence(scope)) voice.silence_companion();
}

void tell_windows(const Scope& scope, companion::RuntimeStore& store, Application& application) {
    // Each wait that returns true leads to one round of messages; the first that returns false
    // ends the task.
    while (store.wait_for_new_appearance(scope))
        for (const char* window : {"companion-pet", "companion-menu", "companion-blocking"})
            bridge::emit_if_open(application, window, "companion-changed", {});
}

// Without the companion's windows nobody could let it speak again.
void start_companion_followers(const bridge::ServiceContext& context) {
    // With the switch off none of the three tasks is started, so the store's silence doesn't reach
    // the voice either.
    if (!companion::companion_native_window_switch()) return;
    companion::RuntimeStore& store = companion::companion_runtime_store(context.bridge);
    auto& voice = context.application.managed().get<voice::VoiceInput>().game;
    context.tasks.start("companion silence", [&](Scope& scope) { keep_from_listening(scope, store, voice); });
    // Takes the application itself rather than the context, which is only borrowed for this call
    // while the task goes on after it. The store and the application have to outlive the task.
    context.tasks.start("companion windows", [&store, &application = context.application](Scope& scope) {
        tell_windows(scope, store, application);
    });
    context.tasks.start("desktop session", [&](Scope& scope) { companion::listen_to_session(scope, store); });
}

}

void make_companion(const bridge::ServiceContext& context, CompanionSurroundings surroundings) {
    ManagedObjects& managed = context.application.managed();
    const auto desktop = std::make_shared<companion::NativeDesktop>(context);
    managed.manage(desktop);
    companion::RuntimeStore& store = companion::companion_runtime_store(context.bridge);
    // The window memories must be managed before make_companion is called, and so must the voice
    // input, which start_companion_followers asks for.
    auto& memories = managed.get<overlays::WindowMemoryStore>();
    // Made before the companion's windows, which are given panels->windows below.
    const auto panels = std::make_shared<companion::CompanionPanels>(
        companion::PanelWindows::Parts{
            .desktop = *desktop, .store = store, .memories = memories, .tasks = context.tasks},
        coach::is_draft_summary_caption_item);
    managed.manage(panels);
    managed.manage(std::make_shared<companion::CompanionWindows>(companion::CompanionWindows::Parts{
        .desktop = *desktop,
        .store = store,
        .memories = memories,
        .settings = context.settings,
        .tasks = context.tasks,
        .panels = panels->windows,
        .has_appeared =
            [context](std::string_view reason) {
                // The presence is refreshed in the store first, and the window layers are applied
                // after it.
                companion::store_presence_refresh(companion::companion_runtime_store(context.bridge),
                                                  companion::PresenceSight(), reason);
                companion::apply_companion_window_layers(context, reason);
            },
        .is_launcher_active = std::move(surroundings.is_launcher_active),
        .sync_tray_menu = std::move(surroundings.sync_tray_menu),
        .withdraw_draft_summary =
            [windows = coach::VoiceWindows::of(context.application)] { coach::skip_draft_summary(windows); },
        .signed_in_user = [&settings = context.settings] { return signed_in_user(settings); }}));
    managed.manage(std::make_shared<companion::PresenceWorker>(companion::presence_steps(context), context.tasks));
    // Managed on its own, because the worker below is given the camera itself and not the shared
    // pointer.
    const auto camera = std::make_shared<companion::ScreenCamera>();
    managed.manage(camera);
    managed.manage(std::make_shared<companion::SecondWindowWorker>(companion::companion_runtime_store(context.bridge),
                                                                   *camera, context.tasks));
    // Comes last, so that the objects above are in place before a follower task begins to run.
    start_companion_followers(context);
}

}
