#pragma once
#include <string_view>
#include "commands/program/main_window_scale.hpp"
#include "commands/program/program_exit.hpp"
#include "platform/web_view/application.hpp"
#include "platform/web_view/dialogs.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::commands {

// Closing the main window never ends the program at once: its page asks whether to minimise or to quit, and when the
// page doesn't answer, a native box does. Also hides the window to the tray and brings it back. One managed object.
class MainWindowControl {
public:
    MainWindowControl(Application& application, settings::Settings& settings, TaskPool& tasks, ProgramExit& exit)
        : application_(application), settings_(settings), tasks_(tasks), exit_(exit) {}

    void request_main_close_prompt(std::string_view source);
    // For the user's close request: asks, and keeps the window, unless the program is ending anyway.
    bool keep_open_on_close(std::string_view source);
    Result<Json> acknowledge_close_prompt(const WebWindow& caller, std::uint64_t request);
    Result<Json> resolve_close_prompt(const WebWindow& caller, std::uint64_t request, std::string_view choice);

    void forget_close_prompt();  // the page that showed it is gone
    bool is_asking() const;      // whether to minimise or to quit

    Result<> minimize_main_to_tray(std::string_view reason);
    Result<> restore_main_window_from_tray();
    bool is_launcher_active() const;

    std::atomic<bool> tray_available = false;

private:
    enum class Phase { idle, requested, acknowledged, native_dialog, resolving };
    struct ClosePrompt {
        Phase phase = Phase::idle;
        std::uint64_t request = 0;  // ids count from 1
    };
    bool move(std::uint64_t request, Phase from, Phase to);
    void open_native_close_prompt(std::string_view source, std::uint64_t request);
    void take_native_answer(std::string_view source, std::uint64_t request, std::optional<std::size_t> button);
    Result<WebWindow> main_window() const;

    Application& application_;
    settings::Settings& settings_;
    TaskPool& tasks_;
    ProgramExit& exit_;
    Guarded<ClosePrompt> close_prompt_;
};

}
