/*
 * Sends one report about a review to the backend in a task of its own. The record is put together
 * before the task starts and moved into it, so the caller's report may go away at once. The
 * service is only referred to and must outlive the task.
 */
#include "commands/postgame/stage_reports.hpp"
#include "base/core/log.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/system/source_commit.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::postgame"};

}

void report_stage(TaskPool& tasks, backend::Service& service, StageReport report) {
    // Details that are not an object are replaced by an empty one, since the fields below need
    // something to be set on.
    Json meta = report.details.is_object() ? std::move(report.details) : Json::object();
    meta.set("schema_version", "postgame_runtime_stage_v1");
    meta.set("client_version", program_version);
    meta.set("client_build_channel", settings::ReleaseBuild::current().channel);
    meta.set("client_source_commit", program_source_commit);
    meta.set("runtime_environment", "production");
    Json record = Json::object({{"event", report.event},
                                {"source", "desktop_client"},
                                {"trigger", report.trigger},
                                {"meta", std::move(meta)}});
    tasks.start("report of a review", [&service, record = std::move(record)](Scope& scope) {
        const auto judge = [&](const backend::Attempt& attempt) -> std::optional<Result<Json>> {
            // Success ends the request with an empty answer, as nobody reads the reply. Any other
            // status is logged, and the empty optional leaves the verdict to the service.
            if (attempt.is_successful()) return Json();
            log::debug(target, "postgame telemetry rejected",
                       {{"event_name", record["event"].as_text().value_or("")}, {"status", attempt.status}});
            return {};
        };
        // The outcome is dropped on purpose: a lost report must not disturb the review.
        static_cast<void>(service.ask(scope, {.endpoint = backend::endpoint::client_events,
                                              .body = record,
                                              .limit = 6s,
                                              .token = backend::Token::if_signed_in,
                                              .judge = judge}));
    });
}

}
