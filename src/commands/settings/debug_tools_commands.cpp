#include "commands/settings/debug_tools_commands.hpp"
#include "base/core/json_fields.hpp"
#include "services/overlays/windows/manual_overlays.hpp"
#include "services/settings/auth_session.hpp"
#include "services/settings/debug_tools.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::commands {

namespace {

using settings::DebugTools;
using settings::Settings;

std::string signed_in_user(const Settings& settings) {
    const auto session = settings.read_setting_value("authSession");
    const Json* token = first_member(*session, {"token", "access_token"});
    return settings::session_user_name(session["user"].as_text().value_or(""),
                                       token ? token->as_text().value_or("") : "");
}

Json debug_tools_state(const Settings& settings) {
    const DebugTools tools = settings::read_debug_tools(settings);
    return Json::object({{"allowed", settings::debug_tools_authorized(settings)},
                         {"username", signed_in_user(settings)},
                         {"debugModeEnabled", tools.debug_mode},
                         {"minimapDebugOverlayEnabled", tools.minimap_overlay},
                         {"lcuProbeEnabled", tools.client_probe},
                         {"questRawCaptureEnabled", tools.raw_capture},
                         {"lcuProbeFilePath", ""}});
}

// All tools are off in it.
Json refusal(const Settings& settings) {
    Json state = debug_tools_state(settings);
    state.set("success", false);
    state.set("error", "forbidden");
    return state;
}

Json saved_state(const bridge::ServiceContext& context) {
    Json state = debug_tools_state(context.settings);
    // The switch is what counts: it is kept even where no window can be shown.
    if (state["minimapDebugOverlayEnabled"].as_bool() == true)
        (void)overlays::show_manual_overlay(context, overlays::minimap_overlay);
    else
        (void)overlays::hide_manual_overlay(context, overlays::minimap_overlay);
    state.set("success", true);
    return state;
}

Result<Json> save_debug_tools_config(const bridge::ServiceContext& context, Json given) {
    const Json payload = TRY(settings::payload_object(std::move(given)));
    if (!settings::debug_tools_authorized(context.settings)) {
        Json refused = refusal(context.settings);
        refused.erase("questRawCaptureEnabled");
        return refused;
    }
    const auto wanted = [&](Keys keys) {
        const Json* value = first_member(payload, keys);
        return value && value->as_bool() == true;
    };
    TRY(settings::store_debug_tools(context.settings,
                                    {.debug_mode = wanted({"debugModeEnabled"}),
                                     .minimap_overlay = wanted({"minimapDebugOverlayEnabled"}),
                                     .client_probe = wanted({"lcuProbeEnabled"}),
                                     .raw_capture = wanted({"questRawCaptureEnabled", "quest_raw_capture_enabled"})}));
    return saved_state(context);
}

Result<Json> save_minimap_overlay(const bridge::ServiceContext& context, bool enabled) {
    const bool allowed = settings::debug_tools_authorized(context.settings);
    if (allowed) TRY(settings::store_minimap_overlay(context.settings, enabled));
    Json state = allowed ? saved_state(context) : refusal(context.settings);
    state.set("enabled", state["minimapDebugOverlayEnabled"]);
    return state;
}

}

void add_debug_tools_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("settings_get_debug_tools_state",
                 [context](CommandCall&) -> Result<Json> { return debug_tools_state(context.settings); });
    registry.add("settings_save_debug_tools_config",
                 [context](CommandCall& call) { return save_debug_tools_config(context, call.take("payload")); });
    registry.add("settings_get_minimap_debug_overlay_state", [context](CommandCall&) -> Result<Json> {
        const Json state = debug_tools_state(context.settings);
        return Json::object({{"enabled", state["minimapDebugOverlayEnabled"]},
                             {"allowed", state["allowed"]},
                             {"username", state["username"]}});
    });
    registry.add("settings_save_minimap_debug_overlay_enabled", [context](CommandCall& call) {
        return save_minimap_overlay(context, call["payload"]["enabled"].as_bool() == true);
    });
}

}
