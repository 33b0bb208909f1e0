/*
 * Takes what pages report about themselves through one command and sorts it by the kind in the
 * payload. Lost sound and startup stages are handled at once, while viewports and all other
 * reports must first pass a limiter shared through the bridge. An admitted report is completed
 * with its fingerprint and the number of suppressed ones, then handed to the health events, the
 * postgame failures and the log. Refusals are ordinary answers with a reason, not errors.
 */
#include "commands/program/renderer_reports.hpp"
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/diagnostics/health_events.hpp"
#include "services/diagnostics/postgame_failures.hpp"
#include "services/diagnostics/renderer_diagnostic.hpp"
#include "services/diagnostics/report_limits.hpp"
#include "services/diagnostics/startup.hpp"
#include "services/diagnostics/viewport.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_renderer"};

Json taken() { return Json::object({{"success", true}, {"accepted", true}}); }
// Success stays true because the call itself worked; a page has to look at accepted to learn
// whether its report was used.
Json refused(std::string_view reason) {
    return Json::object({{"success", true}, {"accepted", false}, {"reason", reason}});
}

// The limiter judges by window, kind and fingerprint together with the time of the bridge's clock.
// Its lock is held for this one decision.
diagnostics::LimiterDecision admit(const CommandCall& call, std::string_view kind, std::string_view fingerprint) {
    auto& bridge = call.application.managed().get<bridge::BridgeState>();
    return bridge.area<diagnostics::RendererDiagnosticLimiter>().lock()->admit_renderer_diagnostic(
        call.window.label(), kind, fingerprint, bridge.clock().unix_ms_u64());
}

Json take_viewport(const CommandCall& call) {
    if (call.window.label() != "main") return refused("wrong_surface");
    Json viewport = diagnostics::sanitize_renderer_viewport(call["payload"]);
    // The hash is taken from the sanitized viewport, so payloads that differ merely in what
    // sanitizing removes count as the same.
    const auto decision = admit(call, "viewport", sha256_hex(viewport.to_text()));
    if (!decision.accepted()) return refused(decision.decision);
    diagnostics::mark_startup_milestone("main_canvas_ready", call.window);
    diagnostics::record_main_viewport_diagnostic(call.window, "renderer_geometry", std::move(viewport));
    Json answer = taken();
    answer.set("reason", decision.decision);
    return answer;
}

// A restored review is good news and goes out as info, stalls and failed generations as warnings,
// and any other kind as an error.
void log_record(std::string_view kind, const Json& record) {
    const bool is_restoration = kind == "postgame_review_cache";
    const bool is_warning = kind == "renderer_event_loop_stall" || kind == "postgame_generation_error";
    log::write(is_restoration ? log::Level::info
               : is_warning   ? log::Level::warn
                              : log::Level::error,
               target, is_restoration ? "saved postgame review restoration" : "renderer diagnostic",
               {{"message", record["message"]}, {"diagnostic", record.to_text()}});
}

Json take_report(const CommandCall& call, std::string_view kind) {
    auto& bridge = call.application.managed().get<bridge::BridgeState>();
    Json record =
        diagnostics::normalize_renderer_diagnostic(call["payload"], call.window.label(), bridge.clock().unix_ms_u64());
    // The fingerprint is made before it and the suppressed count are added to the record. With the
    // count included, repeats of one problem would no longer look alike.
    std::string fingerprint = diagnostics::renderer_fingerprint(record);
    // Media errors are admitted under a kind of their own, apart from the "core" reports.
    const auto decision = admit(call, kind == "media_playback_error" ? "media" : "core", fingerprint);
    if (!decision.accepted()) return refused(decision.decision);
    record.set("fingerprint", std::move(fingerprint));
    record.set("suppressedSinceLast", decision.suppressed);
    // Health events may not exist yet, so they are looked up with find and left out when absent.
    if (auto* events = call.application.managed().find<diagnostics::HealthEvents>())
        events->report_renderer_error(call.window.label(), record);
    bridge.area<diagnostics::PostgameFailures>().lock()->record_postgame_generation_error(record);
    log_record(kind, record);
    Json answer = taken();
    answer.set("suppressedSinceLast", decision.suppressed);
    return answer;
}

}

void add_renderer_report_commands(CommandRegistry& registry) {
    registry.add("runtime_report_renderer_diagnostic", [](CommandCall& call) -> Result<Json> {
        const Json& payload = call["payload"];
        const std::string_view kind = payload["kind"].as_text().value_or("");
        // The sound server went away while the page was heard. What is left of it keeps all later sounds of its process
        // from the next server.
        if (kind == "sound_lost") {
            log::warn(target, "the sound server went away, the page begins anew", {{"window", call.window.label()}});
            TRY(call.window.renew_process());
            return Json::object({{"success", true}});
        }
        if (kind == "main_startup")
            return Json::object(
                {{"success", true}, {"accepted", diagnostics::accept_renderer_startup_stage(call.window, payload)}});
        if (kind == "main_viewport") return take_viewport(call);
        if (kind == "postgame_review_cache" && call.window.label() != "main") return refused("wrong_surface");
        // Pages that nobody sees may well stand still.
        if (kind == "renderer_event_loop_stall" && !call.window.is_visible().value_or(true))
            return refused("surface_hidden");
        return take_report(call, kind);
    });
}

}
