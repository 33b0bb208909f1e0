#include "commands/program/renderer_reports.hpp"
#include "base/core/log.hpp"
#include "base/core/missing.hpp"
#include "services/diagnostics/startup.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"commands/app"};

Result<Json> report_error_of_page() { return missing<"diagnostics: errors and viewports that pages report">(); }

}

void add_renderer_report_commands(CommandRegistry& registry) {
    registry.add("runtime_report_renderer_diagnostic", [](CommandCall& call) -> Result<Json> {
        const Json& payload = call["payload"];
        // The sound server went away while the page was heard. What is left of it keeps all later sounds of its process
        // from the next server.
        if (payload["kind"].as_text() == "sound_lost") {
            log::warn(target, "the sound server went away, the page begins anew", {{"window", call.window.label()}});
            TRY(call.window.renew_process());
            return Json::object({{"success", true}});
        }
        if (payload["kind"].as_text() != "main_startup") return report_error_of_page();
        const bool accepted = diagnostics::accept_renderer_startup_stage(call.window, payload);
        return Json::object({{"success", true}, {"accepted", accepted}});
    });
}

}
