#include "app/update_host.hpp"
#include <cstdlib>
#include "platform/system/client_processes.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"

namespace tarnivel::app {

// By the League client's word, and by the game's own process where the client isn't known yet
bool ProgramUpdateHost::is_match_running() const {
    const GamePhase phase = bridge::current_gameflow_phase(context_.bridge);
    return is_drafting_or_playing(phase) || !find_processes(is_game_process_name).empty();
}

void ProgramUpdateHost::tell_pages(const Json& status) {
    static_cast<void>(bridge::emit_to_all(context_.application, "update-status", status));
}

void ProgramUpdateHost::show(const Progress& progress) {
    using Kind = commands::LauncherState::Kind;
    if (!is_starting()) return;
    const auto kind = [&] {
        switch (progress.step) {
            case Step::delta:
                return Kind::delta;
            case Step::full:
                return Kind::full;
            case Step::reinstall:
                return Kind::reinstall;
            default:
                return Kind::installing;
        }
    }();
    launcher_.set_launcher_state({.kind = kind,
                                  .version = progress.version,
                                  .downloaded = progress.downloaded,
                                  .content_length = progress.content_length});
}

bool ProgramUpdateHost::wait_for_retry(const Scope& scope, std::string_view reason) {
    return launcher_.run_failed_countdown(scope, reason);
}

// Everything has been shut down, and an installer that waits for the program's files mustn't wait for idle tasks.
void ProgramUpdateHost::end_at_once() { std::_Exit(0); }

}
