#include "services/diagnostics/health_events.hpp"
#include "base/core/codecs.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/system/source_commit.hpp"
#include "services/backend/service.hpp"
#include "services/diagnostics/health_session.hpp"
#include "services/diagnostics/health_words.hpp"
#include "services/diagnostics/startup.hpp"
#include "services/diagnostics/webview_failures.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::size_t most_renderer_errors = 8, most_webview_failures = 6;

// The page's own layout was late once; nothing is broken.
bool is_harmless(std::string_view kind, std::string_view message) {
    if (kind != "window_error") return false;
    const std::string told = to_lower(message);
    return told.contains("resizeobserver loop limit exceeded") ||
           told.contains("resizeobserver loop completed with undelivered notifications");
}

// False for what was told before, and for all once so many have been.
template <class Set, class... Parts>
bool is_first(Set& told, std::size_t most, Parts... parts) {
    return told.size() < most && told.emplace(std::move(parts)...).second;
}

}

bool is_health_telemetry_disabled() {
    return env("TARNIVEL_DISABLE_HEALTH_TELEMETRY") == "1" ||
           app_identifier.starts_with("com.tarnivel.desktop.package-smoke");
}

void HealthEvents::report_startup(StartupReport report) {
    if (is_health_telemetry_disabled()) return;
    tasks_.start("health report of the start", [this, report = std::move(report)](Scope& scope) {
        if (!scope.sleep(15s)) return;
        Json meta = report.to_json();
        meta.set("main_startup_stage", furthest_startup_stage());
        send("client_health_startup_v1", std::move(meta));
    });
}

void HealthEvents::report_webview_failure(std::string_view window, const WebviewFailure& failure) {
    if (is_health_telemetry_disabled()) return;
    const std::string_view surface = health_surface_name(window), kind = failure_name(failure);
    if (!is_first(told_.lock()->webview_failures, most_webview_failures, surface, std::string(kind), failure.exit_code))
        return;
    send("client_health_webview_failure_v1", Json::object({{"surface", surface},
                                                           {"failure_kind", kind},
                                                           {"reason_code", failure.reason},
                                                           {"exit_code", failure.exit_code}}));
}

void HealthEvents::report_renderer_error(std::string_view window, const Json& record) {
    const std::string_view kind = record["kind"].as_text().value_or(""),
                           fingerprint = record["fingerprint"].as_text().value_or(""),
                           message = record["message"].as_text().value_or("");
    if (is_health_telemetry_disabled() || !is_hex(fingerprint, 16) || is_harmless(kind, message) ||
        !one_of(kind, {"react_error_boundary", "media_playback_error", "unhandled_rejection", "window_error"}))
        return;
    const std::string_view surface = health_surface_name(window);
    if (!is_first(told_.lock()->renderer_errors, most_renderer_errors, surface, std::string(kind),
                  std::string(fingerprint)))
        return;

    constexpr std::uint64_t most_repeats = 1000;
    const std::uint64_t left_out = record["suppressedSinceLast"].as_u64().value_or(0);
    const std::uint64_t media_code = record["mediaErrorCode"].as_u64().value_or(most_repeats);
    send("client_health_renderer_error_v1",
         Json::object(
             {{"surface", surface},
              {"kind", kind},
              {"fingerprint", fingerprint},
              {"error_type", health_error_type(kind, message)},
              {"asset_location", health_asset_location(record["filename"].as_text().value_or(""),
                                                       record["line"].as_u64(), record["column"].as_u64())},
              {"route", health_route_bucket(record["route"].as_text().value_or("/"))},
              {"media_error_code", kind == "media_playback_error" && media_code < 11 ? Json(media_code) : Json()},
              {"repeat_count", std::min(left_out, most_repeats - 1) + 1}}));
}

void HealthEvents::send(std::string_view event, Json meta) {
    meta.set("client_build_channel", settings::ReleaseBuild::current().channel);
    meta.set("client_version", program_version);
    meta.set("client_source_commit", program_source_commit);
    Json record = Json::object(
        {{"event", event}, {"source", "desktop_client"}, {"trigger", "client_health"}, {"meta", std::move(meta)}});
    tasks_.start("health report", [this, record = std::move(record)](Scope& scope) {
        static_cast<void>(service_.ask_once(scope, {.endpoint = backend::endpoint::client_events,
                                                    .body = record,
                                                    .limit = 5s,
                                                    .token = backend::Token::none,
                                                    .only_first_address = true}));
    });
}

}
