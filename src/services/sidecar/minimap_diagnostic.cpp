/*
 * Asks the running sidecar for its present view of the minimap and passes it on only if it still
 * fits the game asked about. The run and the active context are taken before the request, and both
 * are compared again afterwards, because the match or the sidecar may change during the wait.
 */
#include "services/sidecar/minimap_diagnostic.hpp"
#include "services/sidecar/minimap_request.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr std::size_t longest_answer = 384 << 10;
constexpr std::uint64_t stale_after_ms = 3000;

// The lock ends with this function, so it isn't held during the request. A null result covers no
// active match, another game and a sidecar without this capability.
Json active_context(const SidecarCore& core, std::string_view game_id) {
    const auto match = core.match.lock();
    Json context = sidecar_match_context_active(*match, core.now_ms());
    const bool fits = match->capabilities.minimap_diagnostics && context["gameId"] == Json(game_id);
    return fits ? context : Json();
}

}

Result<Json> minimap_diagnostic_status(const Scope& scope, SidecarCore& core, std::string_view game_id) {
    if (!core.ports.calibrates_minimap()) return fail("minimap_diagnostic_disabled");
    const auto run = core.current_run();
    if (!run) return fail("minimap_runtime_unavailable");
    const Json context = active_context(core, game_id);
    const auto context_id = context["contextId"].as_text();
    if (!context_id) return fail("minimap_context_unavailable");

    std::string path = url("", {"minimap-diagnostic"}, {{"contextId", *context_id}, {"gameId", game_id}});
    Json seen = TRY(request_minimap(scope, core, *run, {.path = std::move(path), .longest_answer = longest_answer},
                                    "minimap_diagnostic"));
    // The answer must name the same context and game and be recent, and the user's consent to
    // calibration is asked for a second time.
    if (!core.is_current(*run) || !core.ports.calibrates_minimap() ||
        seen["schemaVersion"].as_text() != "hp_minimap_snapshot_v1" || seen["contextId"] != context["contextId"] ||
        seen["gameId"] != context["gameId"] || !is_recent(seen["capturedAtMs"], core.now_ms(), stale_after_ms) ||
        active_context(core, game_id)["contextId"] != context["contextId"])
        return fail("minimap_diagnostic_context_changed");
    return seen;
}

}
