/*
 * Polls the sidecar in a loop and brings its answers into the shared state. A pass aims the
 * capture, tells of the match, asks for the health and only then for the observation. The health
 * may yield a token, which the next pass sends back so that the answer can be held until a newer
 * frame. Requests run without the state locked, so the run's generation is compared before an
 * answer changes anything. Failures in a row are counted, and from the third on a sidecar that is
 * still wanted is restarted, or let go if it is external.
 */
#include "services/sidecar/supervisor.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/match_beat.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/sidecar/capture_target.hpp"
#include "services/sidecar/frame_ingest.hpp"
#include "services/sidecar/lifecycle.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr log::Target target{"tarnivel_app_lib::ostrel"};
constexpr Duration usual_delay = 250ms;
constexpr double fastest_waiting_fps = 4;
constexpr std::uint64_t startup_wait_ms = 30'000;
constexpr std::uint32_t errors_to_act_on = 3;
// Also serves as a mark: is_given_up compares last_error with it, so overwriting last_error ends
// that condition.
constexpr std::string_view given_up = "poll_errors:max_restarts_reached";

bool is_hex(char c) { return is_ascii_digit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F'); }

// A stop whose time has come is passed over while the sidecar is wanted again.
bool stop_is_due(const SidecarCore& core) {
    const auto state = core.state.lock();
    return state->scheduled_stop_at && core.now_ms() >= *state->scheduled_stop_at && !state->wanted;
}

void refresh_capabilities(const Scope& scope, SidecarCore& core, const SidecarRun& run) {
    if (!should_refresh_sidecar_protocol(*core.match.lock(), run.generation, core.now_ms())) return;
    // The match is not locked during the request, hence the second look at the run before
    // recording. A failed request is recorded as well, as null.
    const Json protocol = core.ask_json(scope, run.port, "/protocol").value_or(Json());
    if (core.is_current(run)) record_sidecar_capabilities(*core.match.lock(), run.generation, protocol);
}

// The match as the sidecar must be told now; null when that can wait.
Json outgoing_match_context(SidecarCore& core) {
    const std::uint64_t now_ms = core.now_ms();
    const bool in_game = is_playing(bridge::current_gameflow_phase(core.context.bridge));
    const bool diagnostics = core.ports.calibrates_minimap(), reports = core.ports.reports_minimap();
    const auto match = core.match.lock();
    if (!match->capabilities.match_context) return {};
    if (!in_game || sidecar_match_context_active(*match, now_ms).is_null())
        deactivate_sidecar_match_context(*match, now_ms);
    const bool candidates = reports && match->capabilities.minimap_candidates && match->match.classic_queue;
    // Setting last_sent_ms to 0 makes the last sending look long past, so a changed flag need not
    // wait for its turn.
    if (match->current["active"].as_bool() == true && match->current["minimapDiagnosticsEnabled"] != diagnostics) {
        match->current.set("minimapDiagnosticsEnabled", diagnostics);
        match->last_sent_ms = 0;
    }
    if (match->last_candidates_flag != candidates) match->last_sent_ms = 0;
    return next_match_context_document(*match, candidates, now_ms);
}

void exchange_match_context(const Scope& scope, SidecarCore& core, const SidecarRun& run) {
    refresh_capabilities(scope, core, run);
    const Json context = outgoing_match_context(core);
    if (context.is_null()) return;
    const auto answer = core.tell(scope, run.port, "/match-context", context);
    if (!answer) return;
    if (answer->ok()) {
        // Acknowledged only for the run that was told: a sidecar started in the meantime knows
        // nothing of this match yet.
        if (core.is_current(run)) acknowledge_match_context(*core.match.lock(), context);
    } else if (core.state.lock()->logs.rejected_context.pass(core.clock().now())) {
        log::warn(target, "ostrel rejected official match context", {{"http_status", answer->status}});
    }
}

// The answer may be held until the next frame.
Result<Json> ask_health(const Scope& scope, const SidecarCore& core, const SidecarRun& run, const FrameToken& token) {
    if (token.empty()) return core.ask_json(scope, run.port, "/health");
    const double fps = core.state.lock()->fps;
    // The limit grows by the length of one frame, because the answer may be held that long. At 2
    // frames per second that is 850 + 500 = 1350 ms.
    const auto frame = std::chrono::duration_cast<Duration>(std::chrono::duration<double>(1 / fps));
    return core.ask_json(scope, run.port, "/health?afterPublication=" + token, SidecarCore::usual_limit + frame);
}

// False when the answer came too late.
bool record_health_document(SidecarCore& core, const SidecarRun& run, Json health, bool state_ready) {
    const auto state = core.state.lock();
    // Compared under the same lock as the changes below, so no new run can begin in between.
    if (state->freshness.generation() != run.generation) return false;
    // Only an explicit "ok": false without "running": true counts as not serving. The document is
    // kept even then, and the answer is still in time.
    const bool serves = health["ok"].as_bool() != false || health["running"].as_bool() == true;
    state->health_document = std::move(health);
    if (!serves) return true;
    state->status = "running";
    state->started_at_ms.reset();
    // With a state ready the errors stay counted, since the request for it can still fail.
    // Otherwise a sidecar with good health but a failing /state would start from 0 in every pass
    // and never reach three.
    if (!state_ready) {
        state->consecutive_errors = 0;
        state->last_error.clear();
    }
    return true;
}

void log_unavailable(const std::string& error) {
    log::warn(target, "ostrel visual source unavailable", {{"error", error}, {"visual_state_cleared", true}});
}

void tell_of_no_state(SidecarCore& core, const SidecarRun& run) {
    const std::string error = "state_unavailable";
    Json evidence, health;
    bool logged = false;
    {
        const auto state = core.state.lock();
        if (state->freshness.generation() != run.generation) return;
        // Without a held frame there is nothing to withdraw, and only the health is told. The
        // messages go out after the lock is released.
        const bool held_frames = !(state->raw_frame.is_null() && state->stable_frame.is_null());
        if (held_frames && mark_source_unavailable(*state, error)) {
            logged = state->logs.source_unavailable.pass(core.clock().now()).has_value();
            evidence = sidecar_visual_evidence(*state, core.now_ms());
        }
        health = sidecar_health_payload(*state, core.now_ms());
    }
    if (logged) log_unavailable(error);
    if (!evidence.is_null()) core.emit_sidecar_state(std::move(evidence));
    core.emit_sidecar_health(std::move(health));
}

bool in_startup_wait(const SidecarRuntimeState& state, std::uint64_t now_ms) {
    // Started at 10000, it is waited for up to and including 40000. A clock that has gone back
    // counts as waiting, and testing that first keeps the unsigned difference from wrapping.
    return state.status == "starting" && state.started_at_ms &&
           (now_ms < *state.started_at_ms || now_ms - *state.started_at_ms <= startup_wait_ms);
}

// It stays so until it answers or a new match wants it.
bool is_given_up(const SidecarRuntimeState& state) {
    return state.last_error == given_up && state.restart_count >= max_restarts;
}

enum class Action { none, restart, detach };
Action action_after(const SidecarRuntimeState& state) {
    if (state.consecutive_errors < errors_to_act_on || !state.wanted) return Action::none;
    // An external sidecar is only let go, not restarted.
    return state.external ? Action::detach : Action::restart;
}

void restart_failed_sidecar(const Scope& scope, SidecarCore& core, const SidecarRun& run) {
    const std::string reason = "poll_errors";
    const std::filesystem::path executable = core.state.lock()->exe_path;
    // Asked without the state locked, which is why the generation is compared afterwards. The
    // executable that failed is read beforehand.
    const bool rolled_back = !executable.empty() && core.ports.roll_back &&
                             core.ports.roll_back(executable, SidecarPorts::RollBack::during_trial);
    if (rolled_back)
        log::warn(target, "ostrel trial component health failed; rolled back before restart",
                  {{"failed_exe", executable.string()}});
    bool may_restart = false;
    {
        const auto state = core.state.lock();
        if (state->freshness.generation() != run.generation) return;
        // The version that is current again gets the full number of restarts and does not inherit
        // the count of the failed one.
        if (rolled_back) state->restart_count = 0;
        may_restart = state->restart_count < max_restarts;
        // Raised under the lock that tested it. At 4 it becomes 5 and one more restart follows; at
        // 5 the sidecar is published as failed.
        if (may_restart) ++state->restart_count;
    }
    if (may_restart) {
        stop_sidecar(scope, core, Demand::keep);
        start_sidecar(scope, core, "auto:" + reason);
        return;
    }
    core.publish_health([&](SidecarRuntimeState& state) {
        state.status = "failed";
        state.last_error = given_up;
    });
}

}

void run_supervisor_loop(const Scope& scope, SidecarCore& core) {
    FrameToken previous;
    bridge::MatchBeat pause(core.context.bridge, usual_delay);
    while (!scope.stopping()) {
        const TimePoint began = scope.clock().now();
        FrameToken token = run_supervisor_pass(scope, core, previous);
        const Duration delay = frame_wait_delay(previous, token, scope.clock().now() - began);
        // With a run it sleeps for the delay; without one it waits on the match beat instead.
        // False from either ends the loop.
        if (core.current_run() ? !scope.sleep(delay) : !pause.wait(scope, delay)) return;
        // An empty token is taken over too, so after a failed pass the next one asks for plain
        // health, which is not held.
        previous = std::move(token);
    }
}

// An empty token means that the next pass must not wait for a frame. The order matters: a due stop
// is carried out before a run is taken, and the run taken then identifies every answer of this
// pass.
FrameToken run_supervisor_pass(const Scope& scope, SidecarCore& core, const FrameToken& previous) {
    if (!settings::is_runtime_authenticated(core.context.settings) || core.smooth_mode()) return {};
    if (stop_is_due(core)) {
        stop_sidecar(scope, core, Demand::drop);
        return {};
    }
    const auto run = core.current_run();
    if (!run) return {};
    // The permit is held through the call below. Smooth mode is asked again because it may have
    // begun while waiting for the permit.
    if (const auto permit = core.capture_target.acquire(scope); permit && !core.smooth_mode())
        sync_capture_target(scope, core, *run);
    exchange_match_context(scope, core, *run);

    const auto failed = [&](const Error& error) {
        // A request that fails while the program is stopping is no fault of the sidecar and is not
        // counted.
        if (!scope.stopping()) handle_poll_failure(scope, core, error.text(), *run);
        return FrameToken();
    };
    auto health = ask_health(scope, core, *run, previous);
    if (!health) return failed(health.error());
    // Both are read before the document is moved into the state.
    FrameToken token = frame_wait_token(*health);
    const bool has_state = health_reports_state(*health);
    if (!record_health_document(core, *run, *std::move(health), has_state)) return {};
    if (!has_state) {
        tell_of_no_state(core, *run);
        return {};
    }
    auto observation = core.ask_json(scope, run->port, "/state?enemy_nameplates=1");
    if (!observation) return failed(observation.error());
    ingest_observation_frame(core, *std::move(observation), *run);
    // Handed on only once the observation was fetched. Had /state failed, waiting for a newer
    // frame would put off the next try.
    return token;
}

FrameToken frame_wait_token(const Json& health) {
    for (std::string_view flag : {"running", "ok", "has_state"})
        if (health[flag].as_bool() != true) return {};
    // Above 4 frames per second no token is used: there a frame takes less than the usual 250 ms
    // between passes.
    const double fps = health["sourceTargetFps"].as_f64().value_or(0);
    if (fps <= 0 || fps > fastest_waiting_fps) return {};
    const std::string_view token = text_of(health["frameWaitToken"]);
    const std::size_t colon = token.find(':');
    // The token goes into the query as it stands, so its shape is checked strictly: 32 hexadecimal
    // digits, a colon and a decimal number that fits 64 bits.
    if (colon != 32 || !std::ranges::all_of(token.substr(0, colon), is_hex)) return {};
    const std::string_view number = token.substr(colon + 1);
    if (!std::ranges::all_of(number, is_ascii_digit) || !parse_u64(number)) return {};
    return std::string(token);
}

Duration frame_wait_delay(const FrameToken& previous, const FrameToken& token, Duration elapsed) {
    // The time a pass took is deducted. After 40 ms a new token leaves 125 - 40 = 85 ms, an old or
    // empty one 250 - 40 = 210 ms; a pass of 300 ms leaves none.
    const Duration interval = !token.empty() && token != previous ? usual_delay / 2 : usual_delay;
    return std::max(interval - elapsed, Duration::zero());
}

bool health_reports_state(const Json& health) {
    const Json* reported = first_member(health, {"has_state", "hasState"});
    // Either spelling will do. If it is missing or no boolean, "ok" and "running" decide as they
    // do in record_health_document.
    if (const auto answer = reported ? reported->as_bool() : std::nullopt) return *answer;
    return health["ok"].as_bool() != false || health["running"].as_bool() == true;
}

// Sorts a failure into three cases under one lock: given up already, still starting, or a real
// error. Only the last is counted and can lead to an action.
void handle_poll_failure(const Scope& scope, SidecarCore& core, const std::string& error, const SidecarRun& run) {
    Json evidence, health;
    bool logged = false;
    Action action = Action::none;
    {
        const auto state = core.state.lock();
        if (state->freshness.generation() != run.generation) return;
        if (is_given_up(*state)) {
            state->health_document = {};
            // Once "failed" has been set, further failures end here and tell nobody again.
            if (std::exchange(state->status, "failed") == "failed") return;
        } else if (in_startup_wait(*state, core.now_ms())) {
            state->last_error = "startup_wait:" + error;
        } else {
            // Stops at the largest value, since wrapping to 0 would look like a healthy sidecar.
            if (state->consecutive_errors < UINT32_MAX) ++state->consecutive_errors;
            const bool was_available = mark_source_unavailable(*state, error);
            state->status = "unavailable";
            state->health_document = {};
            // Evidence goes out and a warning is considered only when the source was available
            // until now, not at each further failure.
            if (was_available) {
                logged = state->logs.source_unavailable.pass(core.clock().now()).has_value();
                evidence = sidecar_visual_evidence(*state, core.now_ms());
            }
            // Decided under the lock but carried out after it, since stopping and starting take
            // the lifecycle, which must be locked before the state.
            action = action_after(*state);
        }
        health = sidecar_health_payload(*state, core.now_ms());
    }
    core.emit_sidecar_health(std::move(health));
    if (logged) log_unavailable(error);
    if (!evidence.is_null()) core.emit_sidecar_state(std::move(evidence));

    if (action == Action::restart) restart_failed_sidecar(scope, core, run);
    if (action == Action::detach) {
        log::warn(target, "ostrel detached unavailable external sidecar; waiting for reconcile");
        core.publish_health([](SidecarRuntimeState& state) {
            state.external = false;
            state.started_at_ms.reset();
        });
    }
}

}
