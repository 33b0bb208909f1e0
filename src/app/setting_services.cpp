/*
 * Holds the settings that have followers and carries each change to them. The constructor lends
 * the settings objects to the managed objects and adds listeners: visual changes go through the
 * load policy, saved shortcuts to the WebSocket clients' state and the input hook, and sign-in
 * changes to the tray, companion, rooms and voice. Commands and inbound messages work on the same
 * objects, so a change reaches the same listeners by either way.
 */
#include "app/setting_services.hpp"
#include "commands/account/auth.hpp"
#include "commands/account/google_sign_in.hpp"
#include "commands/postgame/postgame.hpp"
#include "commands/settings/client_install_commands.hpp"
#include "commands/settings/debug_tools_commands.hpp"
#include "commands/settings/launch_on_startup.hpp"
#include "commands/settings/local_caches.hpp"
#include "commands/settings/recognition_commands.hpp"
#include "commands/settings/recording_commands.hpp"
#include "commands/settings/recording_setup_commands.hpp"
#include "commands/settings/reminder_preferences.hpp"
#include "commands/settings/setting_commands.hpp"
#include "commands/settings/telemetry_commands.hpp"
#include "commands/settings/visual_effects.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/companion/window_shell.hpp"
#include "services/input/input_hook.hpp"
#include "services/match_store/connected_accounts.hpp"
#include "services/rooms/coach_room/coach_room.hpp"
#include "services/rooms/share_room/share_room.hpp"
#include "services/rooms/voice_room/voice_room.hpp"
#include "services/settings/account_identity.hpp"
#include "services/voice/voice_input.hpp"

namespace tarnivel::app {

namespace {

// Empty outside a match. The load policy gets this as a callback, so it sees the match of the
// moment it asks and not that of the start.
std::optional<settings::RuntimeLoadPolicy::Match> current_match(bridge::BridgeState& state) {
    if (!bridge::is_match_in_progress(state)) return {};
    return settings::RuntimeLoadPolicy::Match{bridge::current_game_id(state), settings::current_account_key()};
}

// The player at the client is the new user's, too.
void remember_connected_account(const bridge::ServiceContext& context) {
    // Copied out inside a lambda, so that the lock is released before the account is stored. While
    // the client isn't connected the value is a null Json, even if an earlier summoner is still in
    // the state.
    const Json summoner = [&] {
        const auto inner = context.bridge.inner.lock();
        return inner->lcu_connected ? inner->current_summoner : Json();
    }();
    match_store::remember_last_connected_account(context.tasks, settings::current_user_scope_key(), summoner);
}

// Those that the player has opened may show something of him.
template <class Do>
void for_each_room(Application& application, Do act) {
    // The rooms are managed later than these listeners are added, so a sign-in change can come
    // while there is no room yet; find then gives null and the room is skipped.
    if (auto* phone = application.managed().find<rooms::CoachRoomManager>()) act(*phone);
    if (auto* draft = application.managed().find<rooms::ShareRoom>()) act(*draft);
}

}

SettingServices::SettingServices(const bridge::ServiceContext& context, std::function<void()> sync_tray_menu)
    : context_(context),
      load_policy_(context.settings, [&state = context.bridge] { return current_match(state); }),
      visuals_(context.settings),
      shortcuts_(context.settings),
      session_(context.settings) {
    auto& managed = context.application.managed();
    // Lent, not handed over: the objects stay members here, and others reach them by their type.
    managed.lend(load_policy_);
    managed.lend(visuals_);
    managed.lend(shortcuts_);
    managed.lend(session_);

    visuals_.changed.add([this](const settings::VisualChange& change) {
        commands::apply_visual_change(context_, load_policy_, change);
    });
    shortcuts_.saved.add([this](const Json& shortcuts) {
        // The lock ends with this statement, so it isn't held while the hook reloads its bindings.
        context_.bridge.area<bridge::WsClients>().lock()->shortcuts = shortcuts;
        context_.application.managed().get<input::InputHook>().reload_shortcut_bindings();
    });
    follow_sign_in(sync_tray_menu);
}

void SettingServices::follow_sign_in(const std::function<void()>& sync_tray_menu) {
    // Copied into the listener, because the parameter is a reference that may end with the
    // constructor.
    session_.shell.add([sync_tray_menu](const settings::AuthChange&) { sync_tray_menu(); });
    session_.user_changed.add([this] { companion::leave_companion_with_user(context_); });
    session_.user_changed.add([this] { remember_connected_account(context_); });
    // Another user must not stay in the rooms of the one before; a new token for the same user is
    // handled below with renew_token.
    session_.user_changed.add(
        [this] { for_each_room(context_.application, [](auto& room) { room.leave_with_user(); }); });
    session_.changed.add([this](const settings::AuthChange& change) {
        if (auto* service = context_.application.managed().find<backend::Service>()) service->start_afresh();
        auto* const voice_room = context_.application.managed().find<rooms::VoiceRoom>();
        // A change that keeps the token leaves the voice room alone. After a sign-out the room
        // gets an empty text in place of the new token.
        if (voice_room && change.token_changed()) voice_room->leave(change.token.value_or(""));
        if (change.token) {
            // Admission waits for a different token, while the rooms are given the current one at
            // every change that has one.
            if (change.token_changed()) companion::admit_companion_user(context_);
            for_each_room(context_.application, [&](auto& room) { room.renew_token(*change.token); });
            commands::retry_pending_debrief_after_auth(context_);
        } else {
            // Reached when there is no token any more, which is a sign-out.
            context_.application.managed().get<voice::VoiceInput>().game.stop_game_voice_for_sign_out();
        }
    });
}

void SettingServices::register_commands(commands::CommandRegistry& registry) {
    commands::add_setting_commands(registry, {context_, visuals_, shortcuts_});
    commands::add_reminder_preference_commands(registry, context_);
    commands::add_launch_on_startup_commands(registry);
    commands::add_client_install_commands(registry, context_);
    commands::add_debug_tools_commands(registry, context_);
    commands::add_local_cache_commands(registry);
    commands::add_recognition_commands(registry, context_);
    commands::add_recording_commands(registry);
    commands::add_recording_setup_commands(registry, context_);
    commands::add_telemetry_commands(registry);
    commands::add_auth_commands(registry, context_, session_);
    commands::add_google_sign_in_commands(registry);
}

void SettingServices::register_messages(bridge::InboundMessages& inbound) {
    // Takes the same visuals and shortcuts as the setting commands.
    commands::add_setting_messages(inbound, {context_, visuals_, shortcuts_});
    commands::add_token_messages(inbound, context_, session_);
}

}
