/*
 * Judges how far the sidecar's frames can be relied on, and resets the parts of the record that no
 * longer hold. The judging functions read the state and change nothing; the others edit it in
 * place, so the caller has to hold its lock. The resets build on each other: a lost source first
 * saves the cursor of the newest frame, then clears what was seen, which includes the stable frame
 * and its observations.
 */
#include "services/sidecar/runtime_state.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"

namespace tarnivel::sidecar {

bool stable_frame_is_fresh(const SidecarRuntimeState& state, std::uint64_t now_ms) {
    // Both the time inside the frame and the one stored beside it have to be recent. With
    // fresh_for_ms at 1200, an age of 1200 still passes and 1201 doesn't.
    return state.status == "running" && !state.visual_source_unavailable && !state.visual_quality_degraded &&
           !state.stable_frame.is_null() && observation_time_is_fresh(state.stable_frame, now_ms) &&
           state.stable_frame_at_ms && ms_since(*state.stable_frame_at_ms, now_ms) <= state.fresh_for_ms;
}

VisualEvidenceStatus visual_evidence_status(const SidecarRuntimeState& state, bool visual_ready) {
    const bool runs = state.status == "running";
    const bool available = state.wanted && runs && !state.visual_source_unavailable;
    // The order of the checks picks the reason: a lost source outranks a degraded picture, and
    // both outrank visual_ready.
    if (state.visual_source_unavailable) return {"unavailable", "visual_source_unavailable", available};
    if (state.visual_quality_degraded) {
        const std::string_view reason = trim(state.visual_quality_reason);
        return {"degraded", std::string(reason.empty() ? "degraded_frame" : reason), available};
    }
    if (visual_ready) return {"ready", "", available};
    if (!state.wanted) return {"unavailable", "runtime_not_requested", available};
    return {"unavailable", runs ? "no_fresh_stable_frame" : "runtime_not_running", available};
}

CaptureTargetReadiness capture_target_readiness(const SidecarRuntimeState& state) {
    const bool has_reason = !trim(state.capture_target_reason).empty();
    // A reported status outranks the key. "ready" together with a reason gives ready = false but
    // keeps the text "ready".
    if (!trim(state.capture_target_status).empty())
        return {state.capture_target_status == "ready" && !has_reason, state.capture_target_status};
    if (trim(state.capture_target_key).empty() || state.capture_target_key == "none") return {false, "pending"};
    return has_reason ? CaptureTargetReadiness{false, "sync_failed"} : CaptureTargetReadiness{true, "ready"};
}

void clear_visual_state(SidecarRuntimeState& state) {
    state.raw_frame = {};
    state.minimap_sighting = {};
    state.raw_frame_at_ms.reset();
    clear_stable_frame(state);
    state.published_source_key.reset();
    state.visual_quality_degraded = false;
    state.visual_quality_reason.clear();
    state.degraded_frame_cursor.reset();
}

void clear_stable_frame(SidecarRuntimeState& state) {
    reset_sidecar_observations(state.observations);
    state.stable_frame = {};
    state.stable_frame_at_ms.reset();
    state.lane_pressure = {};
}

void remember_invalidated_frame(SidecarRuntimeState& state) {
    // The cursor has to be read before the frames are cleared. When none can be parsed, the
    // earlier one stays.
    if (auto cursor = parse_observation_cursor(newest_frame(state))) state.invalidated_frame_cursor = std::move(cursor);
    clear_visual_state(state);
}

bool mark_source_unavailable(SidecarRuntimeState& state, std::string_view error) {
    // The exchange sets the flag and yields its old value, so a repeated call returns false.
    const bool was_unavailable = std::exchange(state.visual_source_unavailable, true);
    state.last_error = error;
    remember_invalidated_frame(state);
    return !was_unavailable;
}

void forget_observations(SidecarRuntimeState& state) {
    clear_visual_state(state);
    state.invalidated_frame_cursor.reset();
    state.health_document = {};
    state.freshness.reset();
}

void release_sidecar_demand(SidecarRuntimeState& state, std::uint64_t now_ms) {
    if (!state.wanted && !state.is_held()) return;
    state.wanted = false;
    // The first deadline stands: a call at 100000 sets 115000, and another at 110000 doesn't move
    // it.
    if (!state.scheduled_stop_at) state.scheduled_stop_at = now_ms + stop_delay_ms;
}

}
