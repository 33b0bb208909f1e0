/*
 * Brings the sidecar in line with the sign-in, the settings and the phase of the game. A call
 * gathers the situation, lets decide() change the state and choose one step under the lock, and
 * carries out that step once the lock is released. It is meant to be called again and again: a
 * settled state yields no step, and the log stays quiet on periodic calls that change nothing.
 * Smooth mode goes its own way before any of this, but only for someone who is signed in.
 */
#include "services/sidecar/reconcile.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/sidecar/configuration.hpp"
#include "services/sidecar/lifecycle.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr log::Target target{"tarnivel_app_lib::ostrel"};

struct Situation {
    std::string_view reason;
    GamePhase phase;
    settings::RuntimeAuthStatus auth;
    SidecarConfig config;
    bool mayhem = false, in_game = false;
};

Situation situation_of(const SidecarCore& core, std::string_view reason) {
    const auto& [application, bridge, settings, tasks] = core.context;
    Situation now{.reason = reason,
                  .phase = bridge::current_gameflow_phase(bridge),
                  .auth = settings::runtime_auth_mode(settings),
                  .config = effective_sidecar_config(settings),
                  .mayhem = bridge::is_current_session_mayhem(bridge)};
    now.in_game = is_playing(now.phase);
    return now;
}

// Once a second nothing is said but changes.
void trace_reconcile(SidecarRuntimeState& state, const Situation& now) {
    // The key holds what makes a periodic call worth a line; a call for another reason is logged
    // even if the key is the same.
    std::string key = fmt::format("{}:{}:{}:{}:{}:{}:{}:{}", now.auth.authenticated, now.auth.source, state.enabled,
                                  now.in_game, now.phase, state.status, state.wanted, state.port.value_or(0));
    if (key == state.last_reconcile && now.reason == periodic) return;
    state.last_reconcile = std::move(key);
    log::info(target, "ostrel reconcile",
              {{"reason", now.reason},
               {"phase", game_phase_label(now.phase)},
               {"enabled", state.enabled},
               {"authenticated", now.auth.authenticated},
               {"auth_source", now.auth.source},
               {"in_game", now.in_game},
               {"mode_supported", now.in_game && !now.mayhem},
               {"is_mayhem", now.mayhem},
               {"status", state.status},
               {"desired_running", state.wanted},
               {"port", state.port}});
}

enum class Step { nothing, start, stop, forget_everything };

void want(SidecarRuntimeState& state, std::uint64_t now_ms) {
    // Coming back from a pause, the capture target has to be found anew, and `resumed_at_ms` keeps
    // sightings_context_id empty meanwhile.
    if (state.status == "smooth_paused" || state.capture_paused) {
        state.capture_paused = false;
        state.resumed_at_ms = now_ms;
        state.capture_target_key.clear();
        state.capture_target_status = "pending";
        state.status = "idle";
    }
    // Only the change from unwanted to wanted clears the counters. Doing it on each call would
    // wipe out the wait between failed starts.
    if (!state.wanted) {
        state.restart_count = 0;
        state.startup_retry = {};
    }
    state.wanted = true;
    state.scheduled_stop_at.reset();
    if (state.status == "disabled") state.status = "idle";
}

Step decide(SidecarRuntimeState& state, const Situation& now, const Clock& clock) {
    const std::uint64_t now_ms = clock.unix_ms_u64();
    if (!now.auth.authenticated) {
        // Until status, process and demand all show that it's over, each call asks for the
        // clean-up again.
        const bool is_done = state.status == "auth_required" && !state.is_held() && !state.wanted;
        return is_done ? Step::nothing : Step::forget_everything;
    }
    if (!state.enabled) {
        // Must be read before the lines below, which overwrite the status and demand that it
        // tests.
        const bool is_done = state.status == "disabled" && !state.is_held() && !state.wanted;
        state.status = "disabled";
        state.wanted = false;
        state.scheduled_stop_at.reset();
        return is_done ? Step::nothing : Step::stop;
    }
    if (now.in_game && !now.mayhem) {
        want(state, now_ms);
        // Whether it already runs isn't asked here, so start_sidecar gets called repeatedly during
        // a match.
        return startup_attempt_allowed(state.startup_retry, clock.now()) ? Step::start : Step::nothing;
    }
    // An unsupported mode stops it at once, without the delay that a match's end can have.
    if (now.in_game) {
        state.wanted = false;
        state.scheduled_stop_at.reset();
        state.status = "unsupported_mode";
        return state.is_held() ? Step::stop : Step::nothing;
    }
    release_sidecar_demand(state, now_ms);
    // Read after the release above, which may concern this time. With a stop set for 20'000, a
    // call at 19'999 does nothing and one at 20'000 stops it.
    if (state.scheduled_stop_at) return now_ms >= *state.scheduled_stop_at ? Step::stop : Step::nothing;
    // What kept it from running has gone: it waits for a match again.
    if (one_of(state.status, {"auth_required", "disabled", "smooth_paused", "unsupported_mode"})) state.status = "idle";
    return Step::nothing;
}

void pause_for_smooth_mode(const Scope& scope, SidecarCore& core) {
    if (auto* load = core.context.application.managed().find<settings::RuntimeLoadPolicy>())
        load->evaluate_smooth_mode();
    enter_smooth_pause(core);
    pause_sidecar_capture(scope, core);
}

}

void reconcile_sidecar(const Scope& scope, SidecarCore& core, std::string_view reason) {
    const Situation now = situation_of(core, reason);
    if (core.state.lock()->ended) return;
    // Someone signed out goes on to decide() even in smooth mode, so that the process is still
    // ended.
    if (now.auth.authenticated && core.smooth_mode()) return pause_for_smooth_mode(scope, core);

    Step step = Step::nothing;
    bool is_news = false;
    {
        const auto state = core.state.lock();
        // Asked again, because the lock was released after the first look and the end may have
        // come in between.
        if (state->ended) return;
        const std::string status_before = state->status;
        state->enabled = now.config.enabled;
        state->debug = now.config.debug;
        state->fps = now.config.fps;
        step = decide(*state, now, core.clock());
        // Comes after decide(), so the log shows the status and demand that were just chosen.
        trace_reconcile(*state, now);
        is_news = state->status != status_before;
    }
    // The lock is gone by now: starting or stopping under it would hold up everyone who needs the
    // state.
    switch (step) {
        case Step::start:
            start_sidecar(scope, core, reason);
            break;
        case Step::stop:
            stop_sidecar(scope, core, Demand::drop);
            break;
        case Step::forget_everything:
            kill_sidecar_process(scope, core);
            break;
        case Step::nothing:
            // With no step to take, a new status such as "idle" after "disabled" is made known
            // from here.
            if (is_news) core.publish_health();
    }
}

}
