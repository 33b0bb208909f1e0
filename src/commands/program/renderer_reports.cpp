#include "commands/program/renderer_reports.hpp"
#include "base/core/missing.hpp"
#include "services/diagnostics/startup.hpp"

namespace tarnivel::commands {

namespace {

Result<Json> report_error_of_page() { return missing<"diagnostics: errors and viewports that pages report">(); }

}

void add_renderer_report_commands(CommandRegistry& registry) {
    registry.add("runtime_report_renderer_diagnostic", [](CommandCall& call) -> Result<Json> {
        const Json& payload = call["payload"];
        if (payload["kind"].as_text() != "main_startup") return report_error_of_page();
        const bool accepted = diagnostics::accept_renderer_startup_stage(call.window, payload);
        return Json::object({{"success", true}, {"accepted", accepted}});
    });
}

}
