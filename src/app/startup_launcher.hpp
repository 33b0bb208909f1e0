#pragma once
#include "commands/program/program_exit.hpp"
#include "commands/program/startup_state.hpp"
#include "platform/web_view/application.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::app {

// The small window that stands in for the main one while the program starts. It is made only when the start takes long
// or there is something to say, and hands over when the main page is ready. One managed object.
class StartupLauncher {
public:
    struct Parts {
        Application& application;
        settings::Settings& settings;
        TaskPool& tasks;
        commands::ProgramExit& exit;
        commands::Startup& startup;
        std::function<Result<WebWindow>()> create_main_webview;  // on the user-interface thread
        std::function<void()> main_window_shown;                 // on that thread too
    };
    explicit StartupLauncher(Parts parts) : parts_(std::move(parts)) {}

    void expect_long_start();  // from now on
    void set_launcher_state(commands::LauncherState state);

    // Shows the reason and counts down from ten. True when the user asks for another try before it ends.
    bool run_failed_countdown(const Scope& scope, std::string_view reason);

    Result<> ensure_main_window(const Scope& scope);
    Result<> hand_over_to_main_window(const Scope& scope);

    // Bodies of the commands of these names.
    Result<Json> launcher_retry(const WebWindow& caller);
    Result<Json> runtime_mark_main_ready(const WebWindow& caller);

private:
    void open_launcher_window();
    Result<> create_launcher_window();
    void handle_window_event(const WebWindow& window, WindowEvent& event);
    void show_launcher_window();
    void request_launcher_shown();
    void finish_main_window_hand_over(bool ready);

    Parts parts_;
};

}
