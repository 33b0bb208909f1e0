#include "commands/program/update_commands.hpp"
#include "commands/program/program_exit.hpp"
#include "commands/program/startup_state.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/runtime_privilege.hpp"
#include "platform/system/shell.hpp"
#include "services/updates/self_update.hpp"
#include "services/updates/update_answers.hpp"

namespace tarnivel::commands {

namespace {

using updates::SelfUpdate;

Json update_status(const ManagedObjects& managed) {
    auto* updates = managed.find<SelfUpdate>();
    Json status = updates ? updates->status() : updates::idle_status({});
    status.set("startupUpdateManaged", true);
    status.set("startupUpdateActive", !managed.get<Startup>().main_shown);
    return status;
}

Result<Json> restart_as_admin(CommandCall& call) {
    const auto answer = [](bool already, bool restarts) {
        return Json::object({{"success", true}, {"alreadyElevated", already}, {"restartRequested", restarts}});
    };
    if (read_process_elevation().value_or(false)) return answer(true, false);
    const auto program = TRY(in("resolve current exe failed", executable_path()));
    TRY(in("admin relaunch request failed",
           start_elevated(call.scope, {.path = program, .arguments = {relaunch_switch}})));
    call.application.managed().get<ProgramExit>().request_app_exit("runtime_restart_as_admin");
    return answer(false, true);
}

}

void add_update_commands(CommandRegistry& registry) {
    const auto add = [&](std::string_view name, Result<Json> (SelfUpdate::*answer)(const Scope&)) {
        registry.add(name, [answer](CommandCall& call) -> Result<Json> {
            if (auto* updates = call.application.managed().find<SelfUpdate>()) return (updates->*answer)(call.scope);
            return updates::unavailable_answer();
        });
    };
    add("runtime_check_for_updates", &SelfUpdate::check_for_updates);
    add("runtime_install_update", &SelfUpdate::install_update);
    add("runtime_restart_app", &SelfUpdate::restart_app);
    registry.add("runtime_get_update_status",
                 [](CommandCall& call) -> Result<Json> { return update_status(call.application.managed()); });
    registry.add("runtime_restart_as_admin", restart_as_admin);
}

}
