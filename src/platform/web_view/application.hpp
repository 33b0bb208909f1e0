#pragma once
#include <condition_variable>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "platform/web_view/invocations.hpp"
#include "platform/web_view/managed_objects.hpp"
#include "platform/web_view/schemes.hpp"
#include "platform/web_view/web_window.hpp"

namespace tarnivel {

struct ApplicationOptions {
    std::string name;
    std::string identifier;             // "com.tarnivel.desktop.beta", by which the desktop groups the windows
    std::string icon;                   // PNG, for windows that have none of their own
    std::filesystem::path data_folder;  // what pages store; empty: they keep nothing beyond this run
    std::filesystem::path cache_folder;

    SchemeHandler pages;  // serves the application's own pages, with their security policy as response headers
    AccessCheck access;   // without one every command is refused
    CommandHandler commands;
    // Gets the address when a page wants to leave the application's own pages, or to open a new window. It never
    // navigates there; opening it in the user's browser is up to this function.
    std::function<void(const WebWindow& window, const std::string& url)> leave;
    // The desktop's session ends, or somebody at a terminal ends the program. Calls exit() when everything is done.
    // Without this function, and when asked again, the application ends at once.
    std::function<void()> asked_to_end;
};

// The desktop application: its windows, what they may do, and the thread that they live on, which is the one that makes
// this object and calls run(). Everything else here may be called from any thread.
class Application {
public:
    explicit Application(ApplicationOptions options);
    ~Application();
    Application(const Application&) = delete;

    // Fails when there is no display. Otherwise calls set_up on this thread, then serves the windows until exit() and
    // returns its code. An error of set_up ends the run with it. Closing the last window doesn't end the application.
    Result<int> run(const std::function<Result<>()>& set_up);
    void exit(int code = 0);

    const ApplicationOptions& options() const;
    ManagedObjects& managed() { return managed_; }

    // Custom addresses such as "tarn-overlay://localhost/...". Before run(). What a handler serves counts as the
    // application's own pages.
    void serve_scheme(std::string scheme, SchemeHandler handler);
    static std::string page_url(std::string_view page);  // the address of one of the own pages

    Result<WebWindow> create_window(WindowOptions options);  // fails when the label is taken
    std::optional<WebWindow> window(std::string_view label) const;
    std::vector<WebWindow> windows() const;  // in the order in which they were made

    // Events for what pages listen to. Names consist of letters, digits and "-/:_"; another one is an error.
    Result<> emit(std::string_view event, const Json& payload);  // to all windows
    Result<> emit_to(std::string_view label, std::string_view event, const Json& payload);

    // Work for the user-interface thread, in the order of posting. What is posted after the end is dropped.
    void post(std::function<void()> work);
    bool on_ui_thread() const;

    // Runs the function on the user-interface thread and waits for its result; on that thread itself, runs it at once.
    // When the scope ends before the function began, it never runs; one that began is waited for, so it may use the
    // caller's variables. Hold no lock that this thread may want.
    template <class F, class R = std::invoke_result_t<F>>
    auto call(const Scope& scope, F function) -> Result<std::conditional_t<std::is_void_v<R>, Done, R>>;

    struct State;
    State& state() { return *state_; }

private:
    Result<> call_and_wait(const Scope& scope, const std::function<void()>& work);

    ManagedObjects managed_;
    std::shared_ptr<State> state_;
};

template <class F, class R>
auto Application::call(const Scope& scope, F function) -> Result<std::conditional_t<std::is_void_v<R>, Done, R>> {
    if constexpr (std::is_void_v<R>) {
        return call_and_wait(scope, [&] { function(); });
    } else {
        std::optional<R> result;
        TRY(call_and_wait(scope, [&] { result.emplace(function()); }));
        return std::move(*result);
    }
}

}
