/*
 * Joins the supervision functions to one owned core, which they all work on. Two tasks are
 * started: one reconciles whether the sidecar should run, the other polls it, and the JSON readers
 * below show what is left in the core's state. The state and the match have a lock each, and where
 * a method needs both, it takes its copy of the match before it locks the state. Both tasks hold a
 * plain pointer to this manager, so it must outlive them.
 */
#include "services/sidecar/sidecar_manager.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "platform/system/process_load.hpp"
#include "services/bridge/match_beat.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/sidecar/lifecycle.hpp"
#include "services/sidecar/minimap_diagnostic.hpp"
#include "services/sidecar/observation_values.hpp"
#include "services/sidecar/reconcile.hpp"
#include "services/sidecar/sightings.hpp"
#include "services/sidecar/supervisor.hpp"

namespace tarnivel::sidecar {

static constexpr log::Target target{"tarnivel_app_lib::ostrel"};

SidecarManager::SidecarManager(const bridge::ServiceContext& context, HttpClient& http, SidecarPorts ports)
    : core_(context, http, std::move(ports)) {}

void SidecarManager::start() {
    const auto auth = settings::runtime_auth_mode(core_.context.settings);
    {
        // Locked for this block only, so the guard is gone before the tasks start and want the
        // state themselves.
        const auto state = core_.state.lock();
        log::info(target, "ostrel manager initialized",
                  {{"enabled", state->enabled},
                   {"host", state->host},
                   {"preferred_port", state->preferred_port},
                   {"max_port", state->max_port},
                   {"auth", auth.authenticated},
                   {"auth_source", auth.source},
                   {"auth_token", auth.has_token},
                   {"auth_dev_bypass", auth.dev_bypass}});
    }
    // The body runs before the first wait, so the first look is taken at once and not a second
    // later. The task ends when the wait gives false.
    core_.context.tasks.start("sidecar reconcile", [this](const Scope& scope) {
        bridge::MatchBeat every_second(core_.context.bridge, 1s);
        do reconcile_sidecar(scope, core_, periodic);
        while (every_second.wait(scope));
    });
    core_.context.tasks.start("sidecar supervisor", [this](const Scope& scope) { run_supervisor_loop(scope, core_); });
}

void SidecarManager::pause_for_smooth_mode() { enter_smooth_pause(core_); }

// The reason is copied into the task, since the text behind the view may be gone by the time it
// runs.
void SidecarManager::refresh(std::string_view reason) {
    core_.context.tasks.start("sidecar reconcile on request", [this, reason = std::string(reason)](const Scope& scope) {
        reconcile_sidecar(scope, core_, reason);
    });
}

// Without authentication this only ends the process and starts nothing. Otherwise it stops with
// the demand kept, forgets earlier failures and starts again, unless the sidecar is disabled.
Json SidecarManager::restart(const Scope& scope) {
    if (!settings::is_runtime_authenticated(core_.context.settings)) return kill_sidecar_process(scope, core_);
    stop_sidecar(scope, core_, Demand::keep);
    {
        // With both counts back at 0, startup_attempt_allowed agrees again even after five failed
        // starts, and the supervisor has all its automatic restarts before it. The block must end
        // before start_sidecar, which takes the lifecycle, and that comes before the state in the
        // lock order.
        const auto state = core_.state.lock();
        state->restart_count = 0;
        state->startup_retry = {};
        state->wanted = state->enabled;
        if (!state->enabled) state->status = "disabled";
        if (!state->enabled) return sidecar_health_payload(*state, core_.now_ms());
    }
    return start_sidecar(scope, core_, "manual_restart");
}

void SidecarManager::update_match(const Json& snapshot, std::uint64_t snapshot_at_ms, const WatchedGame& game) {
    // Built before the match is locked, as it needs only the snapshot and the port. Outside a game
    // it stays null, and that null is passed on below.
    Json candidate = game.in_game ? build_match_context_candidate({snapshot, snapshot_at_ms, game.game_id},
                                                                  core_.ports.calibrates_minimap())
                                  : Json();
    const std::uint64_t now_ms = core_.now_ms();
    const auto match = core_.match.lock();
    update_match_state(match->match, snapshot, game, now_ms);
    update_sidecar_match_context(*match, std::move(candidate), now_ms);
    // Comes last because it reads the active context, which the line above may just have changed.
    match->level_roster = nameplate_level_roster(snapshot, sidecar_match_context_active(*match, now_ms));
}

SidecarManager::ReceivedFrame SidecarManager::latest_frame() const {
    const auto state = core_.state.lock();
    // Without a time there is no frame: the document is then null and the time 0.
    if (!state->raw_frame_at_ms) return {};
    return {state->raw_frame, *state->raw_frame_at_ms};
}

Json SidecarManager::panel_sightings() const {
    // Fetched before the state is locked, because the two are never locked together. The guard in
    // the return line is a temporary that lives to the end of that expression, so the state stays
    // locked for the whole call.
    const Json match = core_.shared_match();
    const WatchedMatch watched{match, core_.game_id(), core_.now_ms()};
    return panel_sightings_from_observation(*core_.state.lock(), watched);
}

bool SidecarManager::still_holds(const Json& sightings) const {
    const Json match = core_.shared_match();
    const WatchedMatch watched{match, core_.game_id(), core_.now_ms()};
    return sightings_still_hold(sightings, *core_.state.lock(), watched);
}

Result<Json> SidecarManager::minimap_diagnostic_status(const Scope& scope, std::string_view game_id) {
    return sidecar::minimap_diagnostic_status(scope, core_, game_id);
}

Json SidecarManager::source_health() const { return sidecar_source_health(*core_.state.lock(), core_.now_ms()); }

Json SidecarManager::lane_pressure() const {
    // One reading of the clock serves both the freshness test and the ages, so they cannot
    // disagree.
    const std::uint64_t now_ms = core_.now_ms();
    const auto state = core_.state.lock();
    return stable_frame_is_fresh(*state, now_ms)
               ? sidecar_lane_pressure(state->stable_frame, state->stable_frame_at_ms, now_ms)
               : Json();
}

Json SidecarManager::lane_priority() const {
    return lane_priority_summary(core_.state.lock()->lane_pressure, core_.now_ms());
}

Json SidecarManager::visual_evidence() const { return sidecar_visual_evidence(*core_.state.lock(), core_.now_ms()); }
Json SidecarManager::model_versions() const { return sidecar_model_versions(*core_.state.lock()); }
Json SidecarManager::status_payload() const { return sidecar_status_payload(*core_.state.lock(), core_.now_ms()); }

std::optional<std::uint32_t> SidecarManager::process_id() const {
    const auto state = core_.state.lock();
    return state->child ? std::optional(state->child->pid()) : std::nullopt;
}

Json SidecarManager::diagnostics_snapshot() const {
    const auto state = core_.state.lock();
    // These are references into the state's own frame, so the lock has to last until the object is
    // built. The CPU priority and the memory are null without a child process, and the age is null
    // until a frame has come.
    const Json& frame = state->raw_frame;
    const Json &capture = frame["capture"], &debug = frame["debug"], &providers = frame["providers"]["summary"];
    return Json::object(
        {{"method", capture["method"]},
         {"captureBltDisabled", capture["captureBltDisabled"]},
         {"cpuPriorityClass", state->child ? text_value_or_null(state->child_cpu_priority) : Json()},
         {"gpuPriorityClass", nullptr},
         {"gpuPrioritySetStatus", nullptr},
         {"gpuPriorityReadStatus", nullptr},
         {"workingSetBytes", state->child ? Json(working_set_bytes(*state->child)) : Json()},
         {"stateAgeMs", state->raw_frame_at_ms ? Json(ms_since(*state->raw_frame_at_ms, core_.now_ms())) : Json()},
         {"inferenceProviders", providers["active_providers"]},
         {"minionTiles", debug["minion_tiles"]},
         {"heroTiles", debug["hero_tiles"]},
         {"frameTotalMs", debug["timings_ms"]["frame_total_excluding_jpeg"]},
         {"inferenceAdapter", providers["dml_adapter"]},
         {"gpuPacing", frame["gpuPacing"]}});
}

void SidecarManager::shut_down(const Scope& scope, std::string_view reason) { shutdown_sidecar(scope, core_, reason); }

}
