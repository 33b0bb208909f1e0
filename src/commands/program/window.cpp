#include "commands/program/window.hpp"
#include "base/core/log.hpp"
#include "base/core/native_texts.hpp"
#include "commands/program/startup_state.hpp"
#include "services/bridge/bridge.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::commands {

namespace {
constexpr log::Target target{"tarnivel_app_lib::commands::window"};
constexpr auto page_answers_within = 700ms;
constexpr std::string_view only_main = "close_prompt_requires_main_window";
}

bool MainWindowControl::is_launcher_active() const {
    auto* startup = application_.managed().find<Startup>();
    return startup && !startup->main_shown;
}

Result<WebWindow> MainWindowControl::main_window() const {
    if (auto window = application_.window("main")) return *window;
    return fail("main window not registered");
}

// Every step belongs to one request; what comes late for an older one changes nothing.
bool MainWindowControl::move(std::uint64_t request, Phase from, Phase to) {
    auto prompt = close_prompt_.lock();
    if (prompt->phase != from || prompt->request != request) return false;
    prompt->phase = to;
    return true;
}

void MainWindowControl::request_main_close_prompt(std::string_view source) {
    if (exit_.is_exit_requested()) return;
    std::uint64_t request = 0;
    {
        auto prompt = close_prompt_.lock();
        if (prompt->phase == Phase::idle) {
            request = ++prompt->request;
            prompt->phase = Phase::requested;
        }
    }
    if (request == 0) {
        if (auto window = main_window()) static_cast<void>(window->focus());
        return;
    }

    const Json event = Json::object({{"requestId", request}, {"trayAvailable", tray_available.load()}});
    if (auto sent = bridge::send_event(application_, "main", "main-close-requested", event); !sent) {
        log::warn(target, "window: close prompt event failed",
                  {{"error", sent.error().text()}, {"request_id", request}});
        return open_native_close_prompt(source, request);
    }
    tasks_.start("close prompt", [this, source = std::string(source), request](Scope& scope) {
        if (scope.sleep(page_answers_within)) open_native_close_prompt(source, request);
    });
}

bool MainWindowControl::keep_open_on_close(std::string_view source) {
    if (exit_.is_exit_requested()) return false;
    request_main_close_prompt(source);
    return true;
}

Result<Json> MainWindowControl::acknowledge_close_prompt(const WebWindow& caller, std::uint64_t request) {
    if (caller.label() != "main") return fail(std::string(only_main));
    auto prompt = close_prompt_.lock();
    const bool accepted =
        prompt->request == request && (prompt->phase == Phase::requested || prompt->phase == Phase::acknowledged);
    if (accepted) prompt->phase = Phase::acknowledged;
    return Json::object({{"accepted", accepted}});
}

Result<Json> MainWindowControl::resolve_close_prompt(const WebWindow& caller, std::uint64_t request,
                                                     std::string_view choice) {
    if (caller.label() != "main") return fail(std::string(only_main));
    if (!move(request, Phase::acknowledged, Phase::resolving)) return fail("close_prompt_request_expired");
    Result<> done;
    if (choice == "minimize") done = minimize_main_to_tray("close_prompt_minimize");
    if (choice == "exit") exit_.request_app_exit("close_prompt_exit");
    // After a failure the page keeps its prompt and may answer again.
    move(request, Phase::resolving, done ? Phase::idle : Phase::acknowledged);
    TRY(done);
    return Json::object({{"success", true}});
}

void MainWindowControl::forget_close_prompt() {
    auto prompt = close_prompt_.lock();
    if (prompt->phase == Phase::requested || prompt->phase == Phase::acknowledged) prompt->phase = Phase::idle;
}

bool MainWindowControl::is_asking() const { return close_prompt_.lock()->phase != Phase::idle; }

void MainWindowControl::open_native_close_prompt(std::string_view source, std::uint64_t request) {
    if (!move(request, Phase::requested, Phase::native_dialog)) return;
    log::info(target, "window: native close action fallback opened", {{"reason", source}, {"request_id", request}});
    const std::string_view locale = settings::client_locale_from_settings(settings_);
    auto text = [&](std::string_view key) { return std::string(native_text(locale, key)); };
    show_dialog(application_,
                MessageDialog{
                    .kind = MessageDialog::Kind::question,
                    .title = text("close_prompt.title"),
                    .text = text("close_prompt.message"),
                    .buttons = {text("close_prompt.cancel"), text("close_prompt.exit"), text("close_prompt.minimize")},
                    .parent = application_.window("main").value_or(WebWindow())},
                [this, source = std::string(source), request](std::optional<std::size_t> button) {
                    take_native_answer(source, request, button);
                });
}

void MainWindowControl::take_native_answer(std::string_view source, std::uint64_t request,
                                           std::optional<std::size_t> button) {
    move(request, Phase::native_dialog, Phase::idle);
    if (button == 2) {
        log::info(target, "window: close prompt selected minimize", {{"reason", source}});
        if (auto hidden = minimize_main_to_tray("close_prompt_minimize"); !hidden)
            log::warn(target, "window: minimize from close prompt failed", {{"err", hidden.error().text()}});
    } else if (button == 1) {
        log::info(target, "window: close prompt selected exit", {{"reason", source}});
        exit_.request_app_exit(source);
    } else {
        log::info(target, "window: close prompt canceled",
                  {{"reason", source}, {"result", button ? "cancel" : "closed"}});
    }
}

Result<> MainWindowControl::minimize_main_to_tray(std::string_view reason) {
    const WebWindow window = TRY(main_window());
    if (!tray_available) {
        log::warn(target, "window: tray unavailable; falling back to normal minimize", {{"reason", reason}});
    } else if (auto hidden = window.hide(); !hidden) {
        log::warn(target, "window: tray hide failed; falling back to normal minimize",
                  {{"err", hidden.error().text()}, {"reason", reason}});
    } else if (auto visible = window.is_visible(); !visible) {
        log::warn(target, "window: tray visibility could not be verified; falling back to normal minimize",
                  {{"err", visible.error().text()}, {"reason", reason}});
    } else if (*visible) {
        log::warn(target, "window: tray hide left main visible; falling back to normal minimize", {{"reason", reason}});
    } else {
        log::info(target, "window: main hidden to system tray", {{"reason", reason}});
        return {};
    }
    TRY(window.set_minimised(true));
    if (!TRY(window.is_minimised())) return fail("main window remained visible after minimize");
    log::info(target, "window: main minimized to taskbar", {{"reason", reason}});
    return {};
}

Result<> MainWindowControl::restore_main_window_from_tray() {
    const bool launcher = is_launcher_active();
    if (launcher && !application_.window("launcher")) return {};
    const WebWindow window = launcher ? *application_.window("launcher") : TRY(main_window());
    static_cast<void>(window.set_minimised(false));
    TRY(window.show());
    static_cast<void>(window.focus());
    if (!launcher) log::info(target, "window: main restored from tray");
    return {};
}

}
