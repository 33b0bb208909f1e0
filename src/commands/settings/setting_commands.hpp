#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/inbound.hpp"
#include "services/bridge/service_context.hpp"
#include "services/settings/shortcut_settings.hpp"
#include "services/settings/visual_settings.hpp"

namespace tarnivel::commands {

struct SettingParts {
    const bridge::ServiceContext& context;
    settings::VisualSettings& visuals;
    settings::ShortcutSettings& shortcuts;
};

// What pages read and change of the settings, but for the larger areas beside this file.
void add_setting_commands(CommandRegistry& registry, const SettingParts& parts);

// The same changes as local WebSocket clients ask for them.
void add_setting_messages(bridge::InboundMessages& inbound, const SettingParts& parts);

}
