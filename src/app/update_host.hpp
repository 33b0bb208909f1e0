#pragma once
#include "app/startup_launcher.hpp"
#include "platform/system/install_processes.hpp"
#include "services/bridge/service_context.hpp"
#include "services/updates/update_host.hpp"

namespace tarnivel::app {

// The running program as its updater needs it.
class ProgramUpdateHost : public updates::UpdateHost {
public:
    ProgramUpdateHost(const bridge::ServiceContext& context, commands::ProgramExit& exit,
                      const commands::Startup& startup, StartupLauncher& launcher)
        : context_(context), exit_(exit), startup_(startup), launcher_(launcher) {}

    bool is_match_running() const override;
    void tell_pages(const Json& status) override;
    bool is_starting() const override { return !startup_.main_shown; }
    void show(const Progress& progress) override;
    bool wait_for_retry(const Scope& scope, std::string_view reason) override;
    bool is_leaving() const override { return exit_.is_exit_requested(); }
    bool claim_exit() override { return exit_.claim(); }
    void shut_down(const Scope& scope) override { exit_.run_orderly_exit(scope, "runtime_update_install"); }
    Result<> end_other_processes(const Scope& scope) override { return stop_install_processes(scope); }
    void start_again() override { exit_.end_and_start_again(); }
    void end_at_once() override;
    void restart(std::string_view reason) override { exit_.request_full_restart(reason); }

private:
    const bridge::ServiceContext& context_;
    commands::ProgramExit& exit_;
    const commands::Startup& startup_;
    StartupLauncher& launcher_;
};

}
