#include "commands/settings/client_locale_commands.hpp"
#include "services/bridge/bridge.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::commands {

void add_client_locale_commands(CommandRegistry& registry, settings::Settings& settings,
                                std::function<void()> changed) {
    registry.add("settings_get_client_locale",
                 [&settings](CommandCall&) -> Result<Json> { return settings::client_locale_payload(settings); });

    registry.add("settings_set_client_locale", [&settings, changed](CommandCall& call) -> Result<Json> {
        if (call.window.label() != "main") return fail("client_locale_write_requires_main");
        const auto locale = settings::normalize_client_locale(call.text("locale"));
        if (!locale) return fail("unsupported_client_locale");
        if (!settings.commit_setting_value("clientLocale", *locale)) return fail("client_locale_save_failed");
        changed();
        bridge::emit_to_all(call.application, "client-locale-changed", Json::object({{"locale", *locale}}));
        return settings::client_locale_payload(settings);
    });
}

}
