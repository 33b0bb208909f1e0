/*
 * Builds the main window and answers its events. The two payload functions write scripts that
 * prepare the page's globals; create_main_webview picks a monitor and a scale, makes the hidden
 * window with these scripts and then places it. From then on handle_main_window_event gets what
 * happens to the window and passes it on to the close prompt, the scale, the overlays' failure
 * record and the startup milestones. The InitScript must be managed before the window is made.
 */
#include "app/main_window.hpp"
#include "base/core/log.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/init_script.hpp"
#include "services/diagnostics/startup.hpp"
#include "services/diagnostics/webview_failures.hpp"
#include "services/input/input_hook.hpp"
#include "services/overlays/windows/window_factory.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::app {

namespace {

constexpr log::Target target{"tarnivel_app_lib"};

// Pages create their style sheets with the nonce of the policy. It is read when it is needed, because this runs before
// the page is parsed; and as a property, because browsers blank the attribute.
constexpr std::string_view nonce_script = R"js((() => {
  if (!Object.prototype.hasOwnProperty.call(window, "__nonce__"))
    Object.defineProperty(window, "__nonce__", {
      configurable: true,
      get() {
        for (const style of document.querySelectorAll("style")) {
          const nonce = style.nonce || style.getAttribute("nonce");
          if (nonce) return nonce;
        }
        return undefined;
      },
    });
})();
)js";

// Tells how far the main page has come, for a start that never finishes.
constexpr std::string_view reporter_script = R"js((() => {
  if (window.top !== window) return;
  const report = (stage) =>
    window.tarnivel?.invoke?.("runtime_report_renderer_diagnostic", { payload: { kind: "main_startup", stage } })
      .catch(() => {});
  const loaded = () => {
    report("dom_content_loaded");
    requestAnimationFrame(() => requestAnimationFrame(() => report("dom_animation_frame")));
  };
  if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", loaded, { once: true });
  else loaded();
})();
)js";

// Its page hears every key while it learns a shortcut, and nobody else would end that.
void end_shortcut_learning(Application& application, WindowEvent::Kind kind) {
    using enum WindowEvent::Kind;
    // After each of these the page can no longer be counted on to finish the learning. Other
    // kinds, such as moved or resized, leave it running.
    if (kind == load_started || kind == process_ended || kind == unfocused || kind == destroyed)
        application.managed().get<input::InputHook>().learning().abandon();
}

// Also before a first page has come, when the overlays don't ask yet.
void offer_new_start(const ManagedObjects& managed, std::string_view window) {
    overlays::HostFailures& failures = managed.get<overlays::WindowFactory>().host_failures();
    failures.record_overlay_host_failure(window);
    failures.offer_overlay_restart(bridge::current_gameflow_phase(managed.get<bridge::BridgeState>()));
}

// Kinds without a case still pass through end_shortcut_learning first: unfocused and destroyed
// have their whole effect there. `event` isn't const, because a close request is answered through
// it.
void handle_main_window_event(const MainWindowParts& parts, const WebWindow& window, WindowEvent& event) {
    end_shortcut_learning(parts.application, event.kind);
    switch (event.kind) {
        case WindowEvent::Kind::load_started:
            diagnostics::mark_startup_milestone("navigation_started", window);
            // The prompt belonged to the page that is now being replaced. If it were kept, the
            // program would go on waiting for an answer from a page that is gone.
            parts.control.forget_close_prompt();
            break;
        case WindowEvent::Kind::process_ended:
            parts.control.forget_close_prompt();
            break;
        case WindowEvent::Kind::page_lost:
            offer_new_start(parts.application.managed(), window.label());
            break;
        case WindowEvent::Kind::load_finished:
            // The result is dropped here, since the same reset is made again at each focus, where
            // a failure is logged.
            static_cast<void>(parts.scale.reset_main_webview_zoom(window, "initial"));
            diagnostics::mark_startup_milestone("navigation_finished", window);
            break;
        case WindowEvent::Kind::focused:
            diagnostics::mark_startup_milestone("first_focus", window);
            if (auto zoomed = parts.scale.reset_main_webview_zoom(window, "focus"); !zoomed)
                log::warn(target, "window: failed to restore main WebView zoom", {{"err", zoomed.error().text()}});
            parts.scale.geometry_changed(window);
            break;
        case WindowEvent::Kind::moved:
        case WindowEvent::Kind::resized:
        case WindowEvent::Kind::scale_changed:
        case WindowEvent::Kind::monitors_changed:
            parts.scale.geometry_changed(window);
            break;
        case WindowEvent::Kind::close_requested:
            diagnostics::mark_startup_milestone("close_requested", window);
            // True keeps the window open; the control decides that.
            event.refuse_close = parts.control.keep_open_on_close("main_close_requested");
            break;
        default:
            break;
    }
}

}

std::string main_window_init_payload(const std::string& api_base) {
    // The page gets the renderer_api_base of this environment, which need not be the text of
    // `api_base`.
    const RuntimeEnvironment environment = settings::runtime_environment(api_base);
    JsonWriter bootstrap;
    bootstrap.object().member("mayhemServer", settings::server_region_is_riot() ? "riot" : "tencent");
    bootstrap.key("runtime").object();
    write_runtime_environment_info(bootstrap, environment);
    // The first end() closes "runtime" and the last one the whole object, so googleClientId stands
    // beside "runtime" and not inside it.
    bootstrap.end().member("googleClientId", settings::ReleaseBuild::current().google_client_id).end();
    // The nonce getter goes first, so that it is defined before the rest runs. to_text() quotes
    // and escapes the address, which makes it a JavaScript string.
    return fmt::format("{}window.__TARN_APP_BOOTSTRAP__ = {};\nwindow.__TARN_API_BASE_URL = {};\n", nonce_script,
                       bootstrap.text(), Json(environment.renderer_api_base).to_text());
}

std::string ws_client_key_payload(std::string_view key) {
    // Sets a property of the object that main_window_init_payload creates, so that script must run
    // first; without the object the assignment would throw. A key of abc gives wsClientKey =
    // "abc".
    return fmt::format("window.__TARN_APP_BOOTSTRAP__.wsClientKey = {};\n", Json(key).to_text());
}

Result<WebWindow> create_main_webview(const MainWindowParts& parts) {
    const auto monitors = list_monitors();
    const auto remembered = commands::read_main_window_position(parts.settings);
    std::optional<Monitor> monitor;
    if (monitors && remembered) monitor = commands::monitor_containing_point(*monitors, *remembered);
    // Taken before the fallback below fills `monitor`. With one monitor of 1920 x 1080 at the
    // origin and a remembered point of (2500, 300), no monitor contains the point: this is false,
    // the first monitor still gives the scale, and the window is centred.
    const bool position_usable = monitor.has_value();
    if (!monitor && monitors) monitor = monitors->front();
    const auto scale = commands::compute_display_scale(monitor, commands::read_display_scale_setting(parts.settings));

    diagnostics::mark_startup_milestone("webview_create_started");
    const auto& init_script = parts.application.managed().get<bridge::InitScript>();
    // The scripts are listed in the order they depend on: the bootstrap object, then the key that
    // is put into it. The handler keeps a copy of `parts`, but its references still point to the
    // caller's objects, which must outlive the window.
    auto created = parts.application.create_window({
        .label = "main",
        .title = "Tarnivel",
        .size = scale.logical,
        .centred = true,
        .resizable = false,
        .maximisable = false,
        .decorated = false,
        .transparent = true,
        .visible = false,
        .scripts = {init_script.text, init_script.signed_in_text, std::string(reporter_script)},
        .on_event = [parts](const WebWindow& window,
                            WindowEvent& event) { handle_main_window_event(parts, window, event); },
    });
    if (!created) {
        diagnostics::mark_startup_milestone("webview_create_failed");
        return created;
    }
    const WebWindow& window = *created;
    parts.application.managed().get<diagnostics::WebviewFailures>().install_process_failure_observer(window);
    diagnostics::mark_startup_milestone("webview_created", window);

    if (position_usable) static_cast<void>(window.set_position(*remembered));
    // A failure here costs the right scale but not the window, so the start goes on.
    if (auto applied = parts.scale.apply_main_viewport_contract(window); !applied)
        log::warn(target, "window: failed to apply complete main viewport contract", {{"err", applied.error().text()}});
    // A centre depends on the size, so it is taken after the viewport contract has been applied.
    if (!position_usable) static_cast<void>(parts.scale.center(window));
    parts.sync_tray_menu();
    return created;
}

}
