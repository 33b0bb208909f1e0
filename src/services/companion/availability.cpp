/*
 * Keeps the flags that decide whether the companion may run, and boils them down to one status and
 * one gate reason. Session and power changes rewrite the flags and switch features off or back on.
 * A tick, defined in availability_reports.cpp, then goes either to the maintenance probe or to
 * recovery, and these put what is due into pending_actions. Status and gate reason change in
 * finish, so whatever alters a flag has to call it last, or both still tell of the former state.
 */
#include "services/companion/availability.hpp"
#include <algorithm>
#include <limits>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "services/companion/session_state.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::string_view usual_reason = "availability_sync";

// A pause may be any number; the sum stays at the limit.
std::uint64_t later(std::uint64_t now_ms, std::uint64_t pause_ms) {
    // The pause is cut to the room left above now_ms before the addition, since a sum that wrapped
    // round would be a small number and count as already due.
    return now_ms + std::min(pause_ms, std::numeric_limits<std::uint64_t>::max() - now_ms);
}

// Adds the comparison itself: 1 below the limit, 0 at it, so a full counter stays at 4294967295
// instead of starting again at 0.
void count_up(std::uint32_t& count) { count += count < std::numeric_limits<std::uint32_t>::max(); }

// Views only: on literals, or on the gate_reason of the lifecycle that was judged. Copy them
// before that lifecycle changes.
struct Verdict {
    std::string_view status, gate_reason;
};

// The first match wins, so the order is the ranking. follow_session clears runtime_allowed for a
// queue, too; were that flag asked first, a waiting user would read "runtime_disabled" instead of
// "queue_waiting". A machine suspended while in the queue is still "queueing".
Verdict judge(const Availability& state) {
    if (state.force_logout_required) return {"force_logout_required", "force_logout_required"};
    if (state.rebind_required) return {"rebind_required", "rebind_required"};
    if (state.maintenance_active) return {"maintenance", "maintenance_active"};
    if (state.queue_waiting) return {"queueing", "queue_waiting"};
    if (state.lifecycle.suspended) return {"suspended", state.lifecycle.gate_reason};
    if (state.is_recovering()) return {"recovering", "lifecycle_recovery_pending"};
    if (!state.runtime_allowed) return {"suspended", "runtime_disabled"};
    if (state.activation.status == "requested") return {"activating", "allowed"};
    if (state.features_active || state.activation.status == "applied") return {"active", "allowed"};
    return {"ready", "allowed"};
}

}

// The verdict may point into lifecycle.gate_reason, which is another string than the gate_reason
// written here, so the assignments don't disturb each other.
void Availability::finish(std::uint64_t now_ms) {
    const Verdict verdict = judge(*this);
    status = verdict.status;
    gate_reason = verdict.gate_reason;
    last_change.at_ms = now_ms;
}

// "skipped" is one of the states from which initialise schedules anew, so a deferred init cut off
// here gets another turn once features are active again. The attempts counted so far stay.
void Availability::stop_features() {
    features_active = false;
    deferred_init.status = "skipped";
    deferred_init.due_at_ms.reset();
}

// Runs on each tick during maintenance, but names a probe only when the pause is over. After a
// probe at 100000 with a pause of 30000, ticks up to 129999 merely say "waiting". Without a time
// set, 0 is taken and the probe is due at once.
void Availability::probe_maintenance(std::string_view reason, std::uint64_t pause_ms, std::uint64_t now_ms) {
    stop_features();
    if (now_ms < maintenance.next_probe_at_ms.value_or(0)) {
        maintenance.resume_status = "waiting";
        return;
    }
    maintenance.resume_status = "probe_due";
    maintenance.resume_reason = reason;
    count_up(maintenance.attempts);
    maintenance.last_probe_at_ms = now_ms;
    maintenance.next_probe_at_ms = later(now_ms, pause_ms);
    pending_actions.emplace_back("probe_maintenance_resume");
}

// Clears what maintenance left, then goes on only if nothing blocks the runtime and features are
// active. Reconnecting comes before the deferred init.
void Availability::recover(std::uint64_t reconnect_pause_ms, std::uint64_t init_delay_ms, std::uint64_t now_ms) {
    if (maintenance.resume_status == "probe_due") maintenance.resume_status = "idle";
    maintenance.next_probe_at_ms.reset();
    if (lifecycle.suspended) {
        runtime_allowed = features_active = false;
        return;
    }
    if (!runtime_allowed || queue_waiting || rebind_required || force_logout_required || !features_active) return;
    // Nothing here clears reconnect_pending: a report through patch does. Until then the init
    // isn't reached, and the reconnect is named again after each pause.
    if (!lifecycle.reconnect_pending) return initialise(init_delay_ms, now_ms);
    if (now_ms < lifecycle.next_attempt_at_ms.value_or(0)) return;
    lifecycle.resume_status = "reconnecting";
    count_up(lifecycle.attempts);
    lifecycle.last_attempt_at_ms = now_ms;
    lifecycle.next_attempt_at_ms = later(now_ms, reconnect_pause_ms);
    pending_actions.emplace_back("reconnect_session_transport");
}

// Goes from "idle", "failed" or "skipped" to "scheduled", and from there to "running". With a
// delay of 1500, a tick at 10000 sets 11500 as the due time, and the first tick from then on
// starts it. With a delay of 0 both steps happen in one tick. "running" and "completed" are left
// alone.
void Availability::initialise(std::uint64_t delay_ms, std::uint64_t now_ms) {
    if (lifecycle.deferred_init_pending && lifecycle.resume_status != "deferred_init_running")
        lifecycle.resume_status = "deferred_init_pending";
    if (one_of(deferred_init.status, {"idle", "failed", "skipped"})) {
        deferred_init.status = "scheduled";
        deferred_init.due_at_ms = later(now_ms, delay_ms);
    }
    if (deferred_init.status != "scheduled" || !deferred_init.due_at_ms || now_ms < *deferred_init.due_at_ms) return;
    deferred_init.status = "running";
    deferred_init.started_at_ms = now_ms;
    count_up(deferred_init.attempts);
    pending_actions.emplace_back("run_deferred_init");
    if (lifecycle.deferred_init_pending) lifecycle.resume_status = "deferred_init_running";
}

void Availability::follow_session(const SessionState& session, Change change) {
    const GatewayOutcome& gateway = session.gateway;
    // The old values are needed below to tell a change from a repeated message.
    const bool waited = queue_waiting, was_in_maintenance = maintenance_active;
    queue_waiting = session.queue_waiting || gateway.queue_waiting;
    maintenance_active = gateway.maintenance_active || gateway.outcome == "maintenance";
    rebind_required = gateway.rebind_required || gateway.outcome == "rebind_required";
    force_logout_required = gateway.force_logout_required || gateway.terminal;
    // lifecycle.suspended counts here as well, so a session update that arrives while the machine
    // is suspended can't open the runtime again.
    runtime_allowed = !queue_waiting && !maintenance_active && !rebind_required && !force_logout_required &&
                      gateway.runtime_allowed && !gateway.runtime_suspended && !lifecycle.suspended &&
                      session.phase != SessionPhase::suspended;
    last_change.reason = clip_text_or_default(change.reason, usual_reason);
    if (waited && !queue_waiting) queue_finished_at_ms = change.now_ms;
    // Only on entering: a repeated message would otherwise move the next probe. The first probe is
    // due at once, without a pause.
    if (!was_in_maintenance && maintenance_active) {
        maintenance.entered_at_ms = maintenance.next_probe_at_ms = change.now_ms;
        maintenance.resume_status = "waiting";
    }
    // The memory is used up only when the runtime is allowed. A machine that wakes into a queue
    // keeps it, and gets its features back when the queue ends.
    if (!runtime_allowed)
        stop_features();
    else if (std::exchange(lifecycle.features_were_active, false))
        features_active = true;
    finish(change.now_ms);
}

// A suspension told again counts only while a recovery is pending, which it then cancels. Where
// nothing has changed, just reason and time are noted; no flag moved, so finish isn't needed.
void Availability::follow_power_session(const PowerSessionTransition& transition, const SessionState& session) {
    if (transition.suspended && (transition.changed || transition.recovery_pending)) {
        suspend(transition);
    } else if (transition.changed || transition.recovery != Recovery::none) {
        resume(transition, session);
    } else {
        last_change = {clip_text_or_default(transition.reason, usual_reason), transition.at_ms};
    }
}

void Availability::suspend(const PowerSessionTransition& transition) {
    // Has to come before stop_features, which clears the flag read here. An earlier memory is
    // kept, as features may not have come back since the last suspension.
    if (transition.changed) lifecycle.features_were_active |= features_active;
    lifecycle.suspended = true;
    lifecycle.gate_reason = lifecycle.resume_reason = transition.reason;
    lifecycle.resume_status = "waiting_for_interactive";
    lifecycle.reconnect_pending = lifecycle.deferred_init_pending = false;
    runtime_allowed = false;
    stop_features();
    // Actions named before the suspension are dropped, and resume decides anew what is needed.
    pending_actions.clear();
    finish(transition.at_ms);
}

void Availability::resume(const PowerSessionTransition& transition, const SessionState& session) {
    // Where nothing had been started, nobody would work a recovery off, and it would hold back the companion for good.
    const Recovery recovery = lifecycle.features_were_active ? transition.recovery : Recovery::none;
    lifecycle.suspended = false;
    lifecycle.gate_reason = "allowed";
    // If features weren't active before, recovery is none here although the transition asks for
    // one: both pending flags are false and the status is "completed".
    if (transition.recovery != Recovery::none) {
        lifecycle.resume_generation = transition.resume_generation;
        lifecycle.resume_reason = transition.reason;
        lifecycle.reconnect_pending = recovery == Recovery::reconnect_and_deferred_init;
        lifecycle.deferred_init_pending = recovery != Recovery::none;
        lifecycle.resume_status = lifecycle.reconnect_pending       ? "reconnect_pending"
                                  : lifecycle.deferred_init_pending ? "deferred_init_pending"
                                                                    : "completed";
        lifecycle.next_attempt_at_ms.reset();
        // Due from the moment of waking, so the next tick may reconnect without a pause.
        if (lifecycle.reconnect_pending) lifecycle.next_attempt_at_ms = transition.at_ms;
        lifecycle.completed_at_ms.reset();
        pending_actions.clear();
    }
    // Needs lifecycle.suspended cleared already, or the runtime stays blocked. It may also use up
    // features_were_active, which is why recovery was worked out first.
    follow_session(session, {transition.reason, transition.at_ms});
    // After follow_session, whose stop_features may have written "skipped". An init completed
    // earlier has to run again, and initialise wouldn't start it from "completed".
    if (lifecycle.deferred_init_pending && transition.recovery != Recovery::none) {
        deferred_init.status = "idle";
        deferred_init.due_at_ms.reset();
    }
}

// Only the suspension and its reason are carried over. features_were_active is lost on purpose of
// the reset, so the next user doesn't inherit running features.
void Availability::forget_user(std::uint64_t now_ms) {
    Lifecycle machine{.suspended = lifecycle.suspended, .gate_reason = std::move(lifecycle.gate_reason)};
    *this = Availability(now_ms);
    lifecycle = std::move(machine);
}

// The keys are those that patch reads, except schemaVersion, status, lastGateReason and
// updatedAtMs, which it ignores. Rename a key in both places.
Json Availability::to_json() const {
    return Json::object({{"schemaVersion", "tarnivel_companion_availability_state_v1"},
                         {"status", status},
                         {"runtimeAllowed", runtime_allowed},
                         {"runtimeFeaturesActivated", features_active},
                         {"queueWaiting", queue_waiting},
                         {"maintenanceActive", maintenance_active},
                         {"rebindRequired", rebind_required},
                         {"forceLogoutRequired", force_logout_required},
                         {"activationStatus", activation.status},
                         {"activationReason", activation.reason},
                         {"activationStartedAtMs", activation.started_at_ms},
                         {"activationCompletedAtMs", activation.completed_at_ms},
                         {"queueFinishedAtMs", queue_finished_at_ms},
                         {"deferredInitStatus", deferred_init.status},
                         {"deferredInitStartedAtMs", deferred_init.started_at_ms},
                         {"deferredInitCompletedAtMs", deferred_init.completed_at_ms},
                         {"deferredInitDueAtMs", deferred_init.due_at_ms},
                         {"deferredInitAttemptCount", deferred_init.attempts},
                         {"maintenanceEnteredAtMs", maintenance.entered_at_ms},
                         {"maintenanceResumeStatus", maintenance.resume_status},
                         {"maintenanceResumeReason", maintenance.resume_reason},
                         {"maintenanceResumeAttemptCount", maintenance.attempts},
                         {"maintenanceResumeLastProbeAtMs", maintenance.last_probe_at_ms},
                         {"maintenanceResumeNextProbeAtMs", maintenance.next_probe_at_ms},
                         {"lifecycleSuspended", lifecycle.suspended},
                         {"lifecycleGateReason", lifecycle.gate_reason},
                         {"lifecycleRuntimeFeaturesWereActivated", lifecycle.features_were_active},
                         {"lifecycleResumeGeneration", lifecycle.resume_generation},
                         {"lifecycleResumeStatus", lifecycle.resume_status},
                         {"lifecycleResumeReason", lifecycle.resume_reason},
                         {"lifecycleReconnectPending", lifecycle.reconnect_pending},
                         {"lifecycleDeferredInitPending", lifecycle.deferred_init_pending},
                         {"lifecycleReconnectAttemptCount", lifecycle.attempts},
                         {"lifecycleReconnectLastAttemptAtMs", lifecycle.last_attempt_at_ms},
                         {"lifecycleReconnectNextAttemptAtMs", lifecycle.next_attempt_at_ms},
                         {"lifecycleResumeCompletedAtMs", lifecycle.completed_at_ms},
                         {"pendingActions", pending_actions},
                         {"lastTickAtMs", last_tick_at_ms},
                         {"lastGateReason", gate_reason},
                         {"lastTransitionReason", last_change.reason},
                         {"updatedAtMs", last_change.at_ms}});
}

}
