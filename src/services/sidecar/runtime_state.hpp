#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/log_throttle.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/sidecar/freshness.hpp"
#include "services/sidecar/lane_pressure.hpp"
#include "services/sidecar/observation_memory.hpp"
#include "services/sidecar/startup_retry.hpp"

namespace tarnivel::sidecar {

// Everything that the program knows of the sidecar: one record behind one lock, which is never held across a request
// or an event. Times are Unix milliseconds; an empty text means that there is none.
struct SidecarRuntimeState {
    explicit SidecarRuntimeState(std::string own_instance_id) : freshness(std::move(own_instance_id)) {}

    // The process
    std::string status = "idle";  // "running" alone means that it serves
    bool enabled = true, debug = false;
    bool wanted = false;    // something needs it
    bool external = false;  // it was there already: it is asked to end, and never killed
    bool ended = false;     // the program is ending, so that nothing starts any more
    std::optional<ProcessHandle> child;
    std::string child_cpu_priority;
    std::filesystem::path exe_path, config_path, ready_file;
    std::string host = "127.0.0.1";  // in the addresses that are shown; requests go to this machine
    std::uint16_t preferred_port = 8787, max_port = 8797;
    std::optional<std::uint16_t> port;
    double fps = 4;
    std::optional<std::uint64_t> scheduled_stop_at, started_at_ms;
    StartupRetry startup_retry;
    std::uint32_t restart_count = 0, consecutive_errors = 0;
    std::string last_error;
    std::string last_reconcile;  // what decided the last time, for the log

    bool is_held() const { return child || external; }

    // What it watches
    std::string capture_target_key;  // the target that it has, or "none"
    std::string capture_target_status = "pending", capture_target_reason;
    std::optional<TimePoint> last_rescan;
    bool capture_paused = false;
    std::optional<std::uint64_t> resumed_at_ms;  // frames from before the pause don't count

    // What it sees. The stable frame is the last one that wasn't degraded.
    Json health_document, raw_frame, stable_frame, minimap_sighting;  // null while there is none
    std::optional<std::uint64_t> raw_frame_at_ms, stable_frame_at_ms;
    std::uint64_t fresh_for_ms = 1200;
    FreshnessTracker freshness;
    bool visual_source_unavailable = false, visual_quality_degraded = false;
    std::string visual_quality_reason;
    std::optional<ObservationCursor> invalidated_frame_cursor, degraded_frame_cursor;
    std::optional<std::string> published_source_key;
    SidecarObservationState observations;
    LanePressureWindow lane_pressure;

    struct {
        MinuteLogGate stale_recovery, stale_quality_recovery, source_unavailable, source_recovered, quality_degraded,
            quality_recovered, unusable_context, rejected_context;
    } logs;
};

inline constexpr std::uint64_t stop_delay_ms = 15'000;

bool stable_frame_is_fresh(const SidecarRuntimeState& state, std::uint64_t now_ms);

// Whether what it sees can be relied on, as everybody is told
struct VisualEvidenceStatus {
    std::string_view status;  // "ready", "degraded" or "unavailable"
    std::string reason;
    bool source_available = false;
};
VisualEvidenceStatus visual_evidence_status(const SidecarRuntimeState& state, bool visual_ready);

struct CaptureTargetReadiness {
    bool ready = false;
    std::string status;
};
CaptureTargetReadiness capture_target_readiness(const SidecarRuntimeState& state);

inline const Json& newest_frame(const SidecarRuntimeState& state) {
    return state.raw_frame.is_null() ? state.stable_frame : state.raw_frame;
}

void clear_visual_state(SidecarRuntimeState& state);
void clear_stable_frame(SidecarRuntimeState& state);
// Forgets the frames, but not which one was the last: only newer ones count afterwards.
void remember_invalidated_frame(SidecarRuntimeState& state);
// Nothing can be seen any more. True when it could be until now.
bool mark_source_unavailable(SidecarRuntimeState& state, std::string_view error);
void forget_observations(SidecarRuntimeState& state);  // with all that was learned of this run

// Nothing needs the sidecar any more: it ends after a while, unless something does by then.
void release_sidecar_demand(SidecarRuntimeState& state, std::uint64_t now_ms);

// What the coach sends along: whether the sidecar can be relied on, and which run of it that is
Json sidecar_source_health(const SidecarRuntimeState& state, std::uint64_t now_ms);
void copy_observation_identity(Json& target, const Json& source_freshness);  // what is valid of it

// The two documents that pages and local clients are told: all that it sees, and how well it does.
Json sidecar_visual_evidence(const SidecarRuntimeState& state, std::uint64_t now_ms);
Json sidecar_health_payload(const SidecarRuntimeState& state, std::uint64_t now_ms);
// For reports: a summary
Json sidecar_model_versions(const SidecarRuntimeState& state);
Json sidecar_status_payload(const SidecarRuntimeState& state, std::uint64_t now_ms);

}
