/*
 * Owns the settings objects that others follow, and offers their commands and messages for
 * registration.
 */
#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/inbound.hpp"
#include "services/bridge/service_context.hpp"
#include "services/settings/auth_session.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/settings/shortcut_settings.hpp"
#include "services/settings/visual_settings.hpp"

namespace tarnivel::app {

// The settings that other parts of the program must follow when they change, connected with those parts.
class SettingServices {
public:
    // Listeners keep the address of this object and its members are lent out, so it must stay in
    // place while they are in use.
    SettingServices(const bridge::ServiceContext& context, std::function<void()> sync_tray_menu);

    void register_commands(commands::CommandRegistry& registry);
    void register_messages(bridge::InboundMessages& inbound);

private:
    // Called once, by the constructor, after the other listeners are added.
    void follow_sign_in(const std::function<void()>& sync_tray_menu);

    bridge::ServiceContext context_;
    settings::RuntimeLoadPolicy load_policy_;
    settings::VisualSettings visuals_;
    settings::ShortcutSettings shortcuts_;
    settings::AuthSession session_;
};

}
