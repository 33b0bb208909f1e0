/*
 * Keeps the list of windows and hands what touches their native parts to the user-interface
 * thread. The list is behind a lock and changes at once; native windows are made, and events
 * delivered, by later requests to state_->ui. run() makes the loop, the page context and the
 * overlay stack, opens that queue, and serves until exit() makes the loop quit.
 */
#include "platform/web_view/application.hpp"
#include <algorithm>
#include "platform/web_view/application_state.hpp"
#include "platform/web_view/linux/main_loop.hpp"
#include "platform/web_view/linux/native_window.hpp"
#include "platform/web_view/linux/overlay_stack.hpp"
#include "platform/web_view/linux/page_context.hpp"

namespace tarnivel {

Application::State::State(ApplicationOptions given, Application& owner)
    : options(std::move(given)), application(&owner) {
    // The own pages are a scheme like those of serve_scheme(), so is_own_page() needs no special
    // case for them.
    schemes.emplace(page_scheme, options.pages);
}
// Defined here because the header only declares the classes that the unique pointers delete.
Application::State::~State() = default;

Application::Application(ApplicationOptions options) : state_(std::make_shared<State>(std::move(options), *this)) {}

Application::~Application() { state_->ui.close(); }

const ApplicationOptions& Application::options() const { return state_->options; }

Result<int> Application::run(const std::function<Result<>()>& set_up) {
    State& state = *state_;
    // A failure returns before the clean-up below exists, when there is nothing to undo yet.
    state.loop = TRY(MainLoop::create(state.options));
    state.scale = state.loop->display_scale();
    state.pages = std::make_unique<PageContext>(state);
    state.overlays = std::make_unique<OverlayStack>(state);
    state.ui.open();

    // What pages and tasks still ask for while everything ends is dropped, so that it ends in order.
    AtExit end([&] {
        state.ui.close();
        // The list is emptied under its lock, which is free again before the native windows end,
        // because forget() takes it too. The rest goes in the reverse order of its making, the
        // loop last.
        auto windows = std::exchange(*state.windows.lock(), {});
        for (const auto& window : windows) window->native.reset();
        state.overlays.reset();
        state.pages.reset();
        state.loop.reset();
    });
    // The clean-up stands already, so an error here takes everything apart as well.
    TRY(set_up());
    state.loop->run();
    return state.exit_code.load();
}

void Application::exit(int code) {
    state_->ui.request([this, code] {
        // Stored before the loop quits, since run() reads it right after. The last code stored by
        // then counts.
        state_->exit_code = code;
        state_->loop->quit();
    });
}

void Application::serve_scheme(std::string scheme, SchemeHandler handler) {
    state_->schemes.insert_or_assign(std::move(scheme), std::move(handler));
}

std::string Application::page_url(std::string_view page) {
    return fmt::format("{}://localhost/{}", page_scheme, page.substr(page.starts_with('/') ? 1 : 0));
}

Result<WebWindow> Application::create_window(WindowOptions options) {
    auto window = std::make_shared<WebWindow::State>(std::move(options), state_);
    {
        // One lock spans the check and the insertion, or two threads could take the same label. A
        // closed window that is still listed doesn't block its label. The lock of the facts is
        // taken inside that of the list, never do it the other way round.
        auto windows = state_->windows.lock();
        for (const auto& other : *windows)
            if (other->options.label == window->options.label && !other->facts.lock()->closed)
                return fail(fmt::format("a window labelled {} exists already", window->options.label));
        windows->push_back(window);
    }
    // The caller may get its window before this ran, so native can still be null.
    state_->ui.request([window] { window->native = std::make_shared<NativeWindow>(*window); });
    return WebWindow(window);
}

std::optional<WebWindow> Application::window(std::string_view label) const {
    for (const auto& window : state_->open_windows())
        if (window->options.label == label) return WebWindow(window);
    return {};
}

std::vector<WebWindow> Application::windows() const {
    const auto windows = state_->open_windows();
    return {windows.begin(), windows.end()};
}

namespace {
bool is_event_name(std::string_view name) {
    // The unsigned type matters: std::isalnum is undefined for negative values, which bytes beyond
    // ASCII may be as plain char.
    auto allowed = [](unsigned char c) { return std::isalnum(c) || std::string_view("-/:_").contains(char(c)); };
    return !name.empty() && std::ranges::all_of(name, allowed);
}

// The payload is written once, whatever the number of windows, and not at all when no page listens.
Result<> send(Application::State& state, std::vector<std::shared_ptr<WebWindow::State>> windows, std::string_view event,
              const Json& payload) {
    if (!is_event_name(event)) return fail(fmt::format("invalid event name {}", event));
    std::erase_if(windows, [&](const auto& window) { return !window->facts.lock()->events.contains(event); });
    if (windows.empty()) return {};
    // The text is made on the calling thread, so the payload needn't outlive the call. A window
    // may have lost its native part when the request runs, hence the test.
    state.ui.request([windows = std::move(windows), event = std::string(event), text = payload.to_text()] {
        for (const auto& window : windows)
            if (window->native) window->native->page().deliver(event, text);
    });
    return {};
}
}

Result<> Application::emit(std::string_view event, const Json& payload) {
    return send(*state_, state_->open_windows(), event, payload);
}

Result<> Application::emit_to(std::string_view label, std::string_view event, const Json& payload) {
    auto windows = state_->open_windows();
    std::erase_if(windows, [&](const auto& window) { return window->options.label != label; });
    // An unknown label is an error, but a window that doesn't listen for the event is not.
    if (windows.empty()) return fail(fmt::format("no window labelled {}", label));
    return send(*state_, std::move(windows), event, payload);
}

void Application::post(std::function<void()> work) { state_->ui.post(std::move(work)); }
bool Application::on_ui_thread() const { return state_->ui.is_current(); }
Result<> Application::call_and_wait(const Scope& scope, const std::function<void()>& work) {
    return state_->ui.call(scope, work);
}

bool Application::State::is_own_page(std::string_view url) const {
    auto colon = url.find("://");
    return colon != url.npos && schemes.contains(url.substr(0, colon));
}

std::vector<std::shared_ptr<WebWindow::State>> Application::State::open_windows() const {
    auto all = windows.copy();
    std::erase_if(all, [](const auto& window) { return window->facts.lock()->closed; });
    return all;
}

void Application::State::forget(const WebWindow::State& window) {
    // Compared by address, since a new window may have the label of a closed one already.
    std::erase_if(*windows.lock(), [&](const auto& other) { return other.get() == &window; });
}

}
