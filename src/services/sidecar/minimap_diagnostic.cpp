#include "services/sidecar/minimap_diagnostic.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr Duration longest_wait = 1500ms;
constexpr std::size_t longest_answer = 384 << 10;
constexpr std::uint64_t stale_after_ms = 3000;
constexpr std::string_view not_ready = "minimap_diagnostic_not_ready";

Json active_context(const SidecarCore& core, std::string_view game_id) {
    const auto match = core.match.lock();
    Json context = sidecar_match_context_active(*match, core.now_ms());
    const bool fits = match->capabilities.minimap_diagnostics && context["gameId"] == Json(game_id);
    return fits ? context : Json();
}

Result<HttpResponse> request_snapshot(const Scope& scope, const SidecarCore& core, std::uint16_t port,
                                      std::string_view context_id, std::string_view game_id) {
    HttpRequest request{.limits = {.body = longest_answer}, .answered = [](const HttpResponse& head) -> Result<> {
                            if (!head.ok()) return fail(std::string(not_ready));
                            return {};
                        }};
    const std::string path = url("", {"minimap-diagnostic"}, {{"contextId", context_id}, {"gameId", game_id}});
    auto answer = core.send(scope, std::move(request), port, path, longest_wait);
    if (answer) return answer;
    const std::string& cause = answer.error().cause();
    if (cause == not_ready) return fail(cause);
    return fail(cause == http_failure::too_large ? "minimap_diagnostic_size" : "minimap_diagnostic_transport");
}

}

Result<Json> minimap_diagnostic_status(const Scope& scope, SidecarCore& core, std::string_view game_id) {
    if (!core.ports.calibrates_minimap()) return fail("minimap_diagnostic_disabled");
    const auto run = core.current_run();
    if (!run) return fail("minimap_runtime_unavailable");
    const Json context = active_context(core, game_id);
    const auto context_id = context["contextId"].as_text();
    if (!context_id) return fail("minimap_context_unavailable");

    const HttpResponse answer = TRY(request_snapshot(scope, core, run->port, *context_id, game_id));
    auto snapshot = parse_json(answer.body);
    if (!snapshot) return fail("minimap_diagnostic_json");
    const Json& seen = *snapshot;
    if (!core.is_current(*run) || !core.ports.calibrates_minimap() ||
        seen["schemaVersion"].as_text() != "hp_minimap_snapshot_v1" || seen["contextId"] != context["contextId"] ||
        seen["gameId"] != context["gameId"] || !is_recent(seen["capturedAtMs"], core.now_ms(), stale_after_ms) ||
        active_context(core, game_id)["contextId"] != context["contextId"])
        return fail("minimap_diagnostic_context_changed");
    return snapshot;
}

}
