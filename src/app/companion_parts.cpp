#include "app/companion_parts.hpp"
#include "coach/voice/draft_summary_voice.hpp"
#include "platform/web_view/application.hpp"
#include "services/companion/companion_windows.hpp"
#include "services/companion/native_desktop.hpp"
#include "services/companion/presence_steps.hpp"
#include "services/companion/window_layers.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::app {

namespace {

std::optional<std::string> signed_in_user(const settings::Settings& settings) {
    if (!settings::runtime_auth_token(settings)) return {};
    return settings::session_identity(*settings.read_setting_value("authSession"));
}

}

void make_companion(const bridge::ServiceContext& context, CompanionSurroundings surroundings) {
    ManagedObjects& managed = context.application.managed();
    const auto desktop = std::make_shared<companion::NativeDesktop>(context);
    managed.manage(desktop);
    managed.manage(std::make_shared<companion::CompanionWindows>(companion::CompanionWindows::Parts{
        .desktop = *desktop,
        .store = companion::companion_runtime_store(context.bridge),
        .memories = managed.get<overlays::WindowMemoryStore>(),
        .tasks = context.tasks,
        .has_appeared =
            [context](std::string_view reason) {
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
}

}
