#pragma once
#include <atomic>
#include <string_view>
#include "base/core/async.hpp"
#include "platform/web_view/application.hpp"

namespace tarnivel::commands {

// The one road out of the running program. Whoever asks first owns it; later requests do nothing. One managed object.
class ProgramExit {
public:
    ProgramExit(Application& application, TaskPool& tasks) : application_(application), tasks_(tasks) {}

    void request_app_exit(std::string_view reason);
    void request_full_restart(std::string_view reason);
    bool is_exit_requested() const { return requested_; }

    // For the hand-over to an installer, which ends the program by itself.
    bool claim() { return !requested_.exchange(true); }
    void end_and_start_again();  // when it hasn't, after a claim and the orderly exit

    // Marks the session as ended well, writes what diagnostics have, finishes a recording and closes all windows but
    // the main one and the launcher. No step keeps the next from running.
    void run_orderly_exit(const Scope& scope, std::string_view reason);

    // True after a restart request: the program starts itself again once everything has ended.
    bool restarts() const { return restarts_; }

private:
    void leave(std::string_view reason);
    void finish_recording(const Scope& scope, std::string_view reason);
    void close_windows();

    Application& application_;
    TaskPool& tasks_;
    std::atomic<bool> requested_ = false;
    std::atomic<bool> restarts_ = false;
};

}
