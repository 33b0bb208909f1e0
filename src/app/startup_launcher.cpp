#include "app/startup_launcher.hpp"
#include "base/core/log.hpp"
#include "base/core/native_texts.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/diagnostics/startup.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::app {

using commands::LauncherState;
using Kind = LauncherState::Kind;

namespace {

constexpr log::Target target{"tarnivel_app_lib::startup_launcher"};
// The 200 ms between them let the page load unseen. A main window shown within the first 600 ms
// means that no launcher is made.
constexpr auto made_after = 600ms, shows_after = 800ms;
constexpr auto main_ready_within = 10s;
constexpr std::uint64_t countdown_seconds = 10;
constexpr std::string_view launcher = "launcher";

void render(const WebWindow& window, const LauncherState& state) {
    static_cast<void>(window.evaluate("window.tarnivelLauncherRender?.(" + state.to_json().to_text() + ");"));
}

}

void StartupLauncher::expect_long_start() {
    parts_.tasks.start("launcher delay", [this](Scope& scope) {
        if (!scope.sleep(made_after) || parts_.startup.main_shown) return;
        open_launcher_window();
        if (scope.sleep(shows_after - made_after)) request_launcher_shown();
    });
}

// On the thread on which the main window is shown, so that it never comes after that one.
void StartupLauncher::open_launcher_window() {
    parts_.application.post([this] {
        // Checked again here because the posted work runs later: the main window may have been
        // shown by then, or an earlier request may have made the launcher.
        if (parts_.startup.main_shown || parts_.application.window(launcher)) return;
        if (auto opened = create_launcher_window(); !opened)
            log::warn(target, "startup: launcher WebView unavailable", {{"error", opened.error().text()}});
    });
}

Result<> StartupLauncher::create_launcher_window() {
    const std::string_view locale = settings::client_locale_from_settings(parts_.settings);
    const Json identity = Json::object({{"locale", locale}, {"version", program_version}, {"beta", true}});
    TRY(parts_.application.create_window({
        .label = std::string(launcher),
        .page = "launcher.html",
        .title = std::string(native_text(locale, "launcher.title")),
        .size = {392, 424},
        .centred = true,
        .resizable = false,
        .maximisable = false,
        .decorated = false,
        .transparent = true,
        .visible = false,
        .scripts = {"window.tarnivelLauncherIdentity = " + identity.to_text() + ";"},
        .web_process = "launcher",  // when the main page hangs, this one says so
        .on_event = [this](const WebWindow& window, WindowEvent& event) { handle_window_event(window, event); },
    }));
    return {};
}

void StartupLauncher::handle_window_event(const WebWindow& window, WindowEvent& event) {
    commands::Startup& startup = parts_.startup;
    if (event.kind == WindowEvent::Kind::load_finished) {
        diagnostics::mark_startup_milestone("launcher_navigation_finished", window);
        // A state set before the page had loaded found no render function there and was dropped by
        // the optional call, so the current one is drawn now.
        render(window, *startup.state.lock());
        startup.page_loaded = true;
        show_launcher_window();
    } else if (event.kind == WindowEvent::Kind::close_requested && !startup.main_shown) {
        // Closing the launcher means leaving the program, so the window stays and an exit is
        // requested instead. While installing or reinstalling, the click does nothing.
        event.refuse_close = true;
        const Kind kind = startup.state.lock()->kind;
        if (kind != Kind::installing && kind != Kind::reinstall) parts_.exit.request_app_exit("launcher_exit");
    }
}

void StartupLauncher::request_launcher_shown() {
    // Set before the attempt to show: if the page is still loading, that attempt returns early and
    // the load event shows the window later.
    parts_.startup.show_requested = true;
    open_launcher_window();
    show_launcher_window();
}

void StartupLauncher::show_launcher_window() {
    const commands::Startup& startup = parts_.startup;
    if (startup.main_shown || parts_.exit.is_exit_requested() || !startup.page_loaded || !startup.show_requested)
        return;
    const auto window = parts_.application.window(launcher);
    // When visibility can't be read, the window counts as hidden and is shown.
    if (!window || window->is_visible().value_or(false)) return;
    if (auto shown = window->show(); !shown) {
        log::warn(target, "launcher: window could not be shown", {{"error", shown.error().text()}});
        return;
    }
    static_cast<void>(window->focus());
    diagnostics::mark_startup_milestone("launcher_shown", *window);
}

void StartupLauncher::set_launcher_state(LauncherState state) {
    const Kind kind = state.kind;
    {
        // Held while drawing too, so that states set from different threads reach the page in the
        // order in which they were stored.
        auto current = parts_.startup.state.lock();
        if (kind != current->kind) log::info(target, "launcher: state changed", {{"state", state.log_name()}});
        *current = std::move(state);
        if (auto window = parts_.application.window(launcher)) render(*window, *current);
    }
    // These two kinds alone don't bring up the window, which keeps a quick start free of it. Any
    // other kind skips the delay.
    if (kind != Kind::checking && kind != Kind::starting) request_launcher_shown();
}

bool StartupLauncher::run_failed_countdown(const Scope& scope, std::string_view reason) {
    for (std::uint64_t seconds = countdown_seconds; seconds > 0; --seconds) {
        // Tested before each second, from 10 down to 1, so an exit or a stop ends the countdown
        // without another draw.
        if (parts_.exit.is_exit_requested() || scope.stopping()) return false;
        set_launcher_state({.kind = Kind::failed, .reason = std::string(reason), .seconds = seconds});
        if (parts_.startup.retry.wait(scope.within(1s))) return true;
    }
    return false;
}

Result<> StartupLauncher::ensure_main_window(const Scope& scope) {
    if (parts_.application.window("main")) return {};
    // The inner TRY passes on a failed call to the window thread, the outer one a failure to make
    // the window. The window is looked up again there, since another caller may have made it in
    // between.
    TRY(TRY(parts_.application.call(scope, [this]() -> Result<> {
        if (parts_.application.window("main")) return {};
        TRY(parts_.create_main_webview());
        return {};
    })));
    return {};
}

Result<> StartupLauncher::hand_over_to_main_window(const Scope& scope) {
    if (parts_.exit.is_exit_requested()) return {};
    set_launcher_state({.kind = Kind::starting});
    TRY(ensure_main_window(scope));

    bool ready = parts_.startup.main_ready.wait(scope.within(main_ready_within)).has_value();
    if (!ready) {
        // The wait also ends without a signal when the scope stops. That leaves here as an error
        // and isn't taken for a timeout.
        TRY(scope.check());
        diagnostics::mark_startup_milestone("main_ready_timeout",
                                            parts_.application.window("main").value_or(WebWindow()));
        if (parts_.application.window(launcher)) {
            set_launcher_state({.kind = Kind::main_timed_out});
            // No time limit here: either the page reports after all, or the user chooses a restart
            // in the launcher. Without a launcher window, the main window is shown after 10 s even
            // though it isn't ready.
            TRY(parts_.startup.main_ready.wait(scope));
            ready = true;
        }
    }
    return parts_.application.call(scope, [this, ready] { finish_main_window_hand_over(ready); });
}

void StartupLauncher::finish_main_window_hand_over(bool ready) {
    const auto window = parts_.application.window("main");
    if (parts_.exit.is_exit_requested() || !window) return;
    if (auto shown = window->show(); !shown) {
        log::error(target, "startup: main window could not be shown", {{"error", shown.error().text()}});
        return;
    }
    if (ready) diagnostics::mark_startup_milestone("main_ready", *window);
    // Must come before the launcher is closed: until it is set, a close request there is refused
    // and can ask the whole program to exit.
    parts_.startup.main_shown = true;
    static_cast<void>(window->evaluate("window.dispatchEvent(new Event('tarnivel-main-shown'));"));
    static_cast<void>(window->focus());
    if (auto stand_in = parts_.application.window(launcher)) static_cast<void>(stand_in->close());
    parts_.main_window_shown();
}

Result<Json> StartupLauncher::launcher_retry(const WebWindow& caller) {
    if (caller.label() != launcher) return fail("launcher_retry_requires_launcher");
    bool restart = false;
    {
        auto state = parts_.startup.state.lock();
        // Only a failed state is reset, and only then is the signal raised that ends the countdown
        // with true. In other states, apart from a timed-out main window, the command does nothing
        // and still succeeds.
        if (state->kind == Kind::failed) {
            *state = {};
            render(caller, *state);
            parts_.startup.retry.raise();
        }
        restart = state->kind == Kind::main_timed_out;
    }
    // Requested after the block, so that the state lock is no longer held.
    if (restart) parts_.exit.request_full_restart("main_ready_retry");
    return Json();
}

Result<Json> StartupLauncher::runtime_mark_main_ready(const WebWindow& caller) {
    if (caller.label() != "main") return fail("main_ready_requires_main");
    // Releases the hand-over from its 10 s wait or from the unlimited one after it.
    parts_.startup.main_ready.raise();
    return Json();
}

}
