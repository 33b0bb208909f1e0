#include "services/settings/debug_tools.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::settings {

namespace {

constexpr std::string_view setting = "minimapDebugOverlay";

bool is_on(const Json& stored, Keys keys) {
    const Json* value = first_member(stored, keys);
    return value && value->as_bool() == true;
}

Result<> change_tools(Settings& settings, std::initializer_list<std::pair<const char*, bool>> switches) {
    return settings.change_settings([&](SettingsDocument& document) -> Result<> {
        Json stored = document[setting].is_object() ? document[setting] : Json::object();
        for (const auto& [key, on] : switches) stored.set(key, on);
        document.set(setting, std::move(stored));
        return {};
    });
}

}

bool debug_tools_authorized(const Settings& settings) {
    const auto session = settings.read_setting_value("authSession");
    if (session["authorityVerified"].as_bool() != true || session["authoritySource"].as_text() != "server_users_me")
        return false;
    for (const char* privilege : {"debugToolsAllowed", "betaDebugTools", "tester"})
        if (session[privilege].as_bool() == true || session["user"][privilege].as_bool() == true) return true;
    return false;
}

DebugTools read_debug_tools(const Settings& settings) {
    const auto stored = settings.read_setting_value(setting);
    if (stored["debugModeEnabled"].as_bool() != true || !debug_tools_authorized(settings)) return {};
    return {.debug_mode = true,
            .minimap_overlay = is_on(*stored, {"minimapDebugOverlayEnabled", "enabled"}),
            .client_probe = is_on(*stored, {"lcuProbeEnabled"}),
            .raw_capture = is_on(*stored, {"questRawCaptureEnabled", "quest_raw_capture_enabled"})};
}

Result<> store_debug_tools(Settings& settings, const DebugTools& tools) {
    const bool on = tools.debug_mode;
    return change_tools(settings, {{"debugModeEnabled", on},
                                   {"minimapDebugOverlayEnabled", on && tools.minimap_overlay},
                                   {"enabled", on && tools.minimap_overlay},  // as earlier versions read it
                                   {"lcuProbeEnabled", on && tools.client_probe},
                                   {"questRawCaptureEnabled", on && tools.raw_capture}});
}

Result<> store_minimap_overlay(Settings& settings, bool enabled) {
    return change_tools(settings,
                        {{"debugModeEnabled", enabled}, {"minimapDebugOverlayEnabled", enabled}, {"enabled", enabled}});
}

}
