/*
 * Picks the window the sidecar should capture and keeps the sidecar informed of it. The tracked
 * window is judged first, then the tracker is asked for a rescan if that may help, and a usable
 * target is sent if it differs from the last one accepted. Shared state is touched under its lock,
 * which is released around the tracker request and the call to the sidecar. The run's generation
 * is checked before and after sending, so a result from an old process doesn't overwrite the state
 * of a new one.
 */
#include "services/sidecar/capture_target.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/tracker_bridge.hpp"

namespace tarnivel::sidecar {

static constexpr log::Target target{"tarnivel_app_lib::ostrel"};
static constexpr std::string_view unavailable_note = "capture_target_unavailable:";
static constexpr Duration between_rescans = 3s;

// The first failing test sets the status. A minimized game has been found already, so that case
// alone fails without asking for another look.
CaptureTargetChoice choose_capture_target(const std::optional<WindowInfo>& tracked) {
    if (!tracked) return {.status = "ostrel_no_game_target", .look_again = true};
    const bool is_game =
        tracked->kind == "game" || to_lower(tracked->process_name).find("league of legends") != std::string::npos;
    if (!is_game) return {.status = "ostrel_target_not_game", .look_again = true};
    if (tracked->is_minimized) return {.status = "ostrel_target_minimized"};
    const Bounds& bounds = tracked->bounds;
    if (bounds.width <= 0 || bounds.height <= 0) return {.status = "ostrel_empty_target_bounds", .look_again = true};
    // The text of this object later serves as the key for changes, so a move, a resize or a change
    // of `isForeground` counts as a new target.
    return {.target = Json::object({{"source", tracker_source},
                                    {"hwnd", tracked->handle},
                                    {"processId", tracked->process_id},
                                    {"processName", tracked->process_name},
                                    {"kind", tracked->kind},
                                    {"isForeground", tracked->is_foreground},
                                    {"isMinimized", tracked->is_minimized},
                                    {"bounds", Json::object({{"left", bounds.x},
                                                             {"top", bounds.y},
                                                             {"x", bounds.x},
                                                             {"y", bounds.y},
                                                             {"width", bounds.width},
                                                             {"height", bounds.height}})}}),
            .status = "ready"};
}

CaptureTargetChoice select_capture_target(SidecarCore& core) {
    CaptureTargetChoice choice = choose_capture_target(bridge::tracked_window(core.context.bridge));
    if (!choice.look_again) return choice;
    {
        const auto state = core.state.lock();
        const TimePoint now = core.clock().now();
        // With a rescan at second 0, a call at 2.9 returns here and one at 3.0 asks again.
        if (state->last_rescan && now - *state->last_rescan < between_rescans) return choice;
        // Noted before the request goes out, so a failed request also waits for the full interval.
        state->last_rescan = now;
    }
    if (auto asked = bridge::request_tracker_refresh(choice.status); !asked)
        log::debug(target, "ostrel tracker rescan request failed",
                   {{"err", asked.error().text()}, {"reason", choice.status}});
    return choice;
}

void sync_capture_target(const Scope& scope, SidecarCore& core, const SidecarRun& run) {
    const CaptureTargetChoice choice = select_capture_target(core);
    const std::string key = choice.target.is_null() ? "none" : choice.target.to_text();
    {
        const auto state = core.state.lock();
        // The run has been replaced, and the state now belongs to its successor.
        if (state->freshness.generation() != run.generation) return;
        // Without a target the sidecar is told nothing and the stored key stays. If the same
        // window returns unchanged, it needs no new message.
        if (choice.target.is_null()) {
            const bool has_target = !one_of(trim(state->capture_target_key), {"", "none"});
            state->capture_target_status = choice.status;
            // For a minimized game that gives "capture_target_unavailable:ostrel_target_minimized"
            // if no target was accepted before, and
            // "capture_target_unavailable:keeping_last_target" otherwise.
            state->capture_target_reason =
                fmt::format("{}{}", unavailable_note, has_target ? "keeping_last_target" : choice.status);
            return;
        }
        if (key == state->capture_target_key) {
            state->capture_target_status = "ready";
            // Clears just the note written above; a reason with another beginning stays.
            if (state->capture_target_reason.starts_with(unavailable_note)) state->capture_target_reason.clear();
            return;
        }
    }
    const auto sent = accepted(core.tell(scope, run.port, "/capture-target",
                                         Json::object({{"source", tracker_source}, {"target", choice.target}})));
    if (!sent)
        log::debug(target, "ostrel capture target sync failed", {{"port", run.port}, {"error", sent.error().text()}});
    const auto state = core.state.lock();
    if (state->freshness.generation() != run.generation) return;  // the next process is told by itself
    // Kept only on success, so after a failure the next sync finds a different key and sends
    // again.
    if (sent) state->capture_target_key = key;
    state->capture_target_status = sent ? "ready" : "sync_failed";
    state->capture_target_reason = sent ? "" : sent.error().text();
}

}
