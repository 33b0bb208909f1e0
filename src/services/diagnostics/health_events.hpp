#pragma once
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::backend {
class Service;
}

namespace tarnivel::diagnostics {

struct StartupReport;
struct WebviewFailure;

// TARNIVEL_DISABLE_HEALTH_TELEMETRY is "1", or somebody tries out the package.
bool is_health_telemetry_disabled();

// Tells the makers in a few words how the program fares: how it ended last time, and the first few failures of a run,
// each once. Nobody waits for it, and what doesn't arrive is lost. One managed object, as soon as there is a service to
// tell; what fails before isn't told.
class HealthEvents {
public:
    HealthEvents(TaskPool& tasks, backend::Service& service) : tasks_(tasks), service_(service) {}

    // Once the program has been running for a while: by then it is known how far its windows have come.
    void report_startup(StartupReport report);

    void report_webview_failure(std::string_view window, const WebviewFailure& failure);

    // The record of an accepted report, with its fingerprint and how many like it were left out before it. Only kinds
    // that tell of a fault go on.
    void report_renderer_error(std::string_view window, const Json& record);

private:
    void send(std::string_view event, Json meta);

    struct Told {
        std::set<std::tuple<std::string_view, std::string, std::string>> renderer_errors;
        std::set<std::tuple<std::string_view, std::string, std::optional<std::int64_t>>> webview_failures;
    };

    TaskPool& tasks_;
    backend::Service& service_;
    Guarded<Told> told_;
};

}
