#include "commands/program/window_commands.hpp"
#include "platform/system/clipboard.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/system/shell.hpp"

namespace tarnivel::commands {

namespace {

const Json success = Json::object({{"success", true}});

Result<> from_main(const CommandCall& call) {
    if (call.window.label() != "main") return fail("display_scale_requires_main_window");
    return {};
}

// The main window has one size; for it, maximising means going back to that.
Result<Json> toggle_focused_window_maximize(Application& application, MainWindowScale& scale) {
    std::optional<WebWindow> target = application.window("main");
    for (const WebWindow& window : application.windows())
        if (window.is_focused().value_or(false)) {
            target = window;
            break;
        }
    if (!target) return fail("main window not registered");
    if (target->label() == "main")
        TRY(scale.apply_main_viewport_contract(*target));
    else
        TRY(target->set_maximised(!TRY(target->is_maximised())));
    return success;
}

Result<Json> navigate_main_home(Application& application) {
    const auto window = application.window("main");
    if (!window) return fail("main window not registered");
    static_cast<void>(window->focus());
    TRY(window->evaluate("window.location.replace(window.location.origin + '/');"));
    return success;
}

Result<Json> open_external(std::string_view url) {
    if (url.empty()) return fail("open-external: missing url argument");
    if (!url.starts_with("http://") && !url.starts_with("https://") && !url.starts_with("mailto:"))
        return fail("open-external: refusing to open non-http/https/mailto URL: " + std::string(url));
    TRY(in("open-external failed", open_url(url)));
    return success;
}

}

void add_window_commands(CommandRegistry& registry, MainWindowControl& control, MainWindowScale& scale) {
    registry.add("window_minimize", [&](CommandCall&) -> Result<Json> {
        TRY(control.minimize_main_to_tray("window_minimize"));
        return success;
    });
    registry.add("window_toggle_maximize",
                 [&](CommandCall& call) { return toggle_focused_window_maximize(call.application, scale); });
    registry.add("window_close", [&](CommandCall&) -> Result<Json> {
        control.request_main_close_prompt("window_close");
        return Json::object({{"success", true}, {"prompted", true}});
    });
    registry.add("window_close_prompt_ack", [&](CommandCall& call) {
        return control.acknowledge_close_prompt(call.window, *call["requestId"].as_u64());
    });
    registry.add("window_close_prompt_resolve", [&](CommandCall& call) {
        return control.resolve_close_prompt(call.window, *call["requestId"].as_u64(), call.text("choice"));
    });
    registry.add("window_navigate_home", [](CommandCall& call) { return navigate_main_home(call.application); });
    registry.add("window_reset_main_window_bounds", [&](CommandCall&) -> Result<Json> {
        TRY(scale.reset_main_window_bounds());
        return success;
    });

    registry.add("window_get_display_scale", [&](CommandCall& call) -> Result<Json> {
        TRY(from_main(call));
        return scale.payload(scale.setting(), scale.current_info());
    });
    registry.add("window_set_display_scale", [&](CommandCall& call) -> Result<Json> {
        TRY(from_main(call));
        DisplayScaleSetting setting = scale.setting();
        if (auto percent = call["userScalePercent"].as_u64()) {
            if (!is_scale_preset(static_cast<unsigned>(*percent))) return fail("invalid_display_scale_percent");
            setting.percent = static_cast<unsigned>(*percent);
        }
        setting.auto_fit = call["autoFit"].as_bool().value_or(setting.auto_fit);
        return scale.payload(setting, TRY(scale.apply_display_scale(setting)));
    });
    registry.add("window_optimize_display_scale", [&](CommandCall& call) -> Result<Json> {
        TRY(from_main(call));
        constexpr DisplayScaleSetting best{100, true};
        return scale.payload(best, TRY(scale.apply_display_scale(best)));
    });

    registry.add("runtime_get_app_version", [](CommandCall&) -> Result<Json> { return Json(program_version); });
    registry.add("runtime_open_external", [](CommandCall& call) { return open_external(call.text("url")); });
    registry.add("runtime_copy_and_lock", [](CommandCall& call) -> Result<Json> {
        TRY(copy_text(call.scope, call.text("text")));
        return success;
    });
}

}
