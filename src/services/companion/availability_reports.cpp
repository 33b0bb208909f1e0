/*
 * Takes loosely typed JSON into the availability record, and names on each tick what is due. A
 * report goes through patch: what can be read is copied group by group, then the blocking flags
 * overrule what was claimed about features, and finish derives the status. A tick empties the list
 * of actions and fills it through the maintenance probe or through recovery. Actions not picked up
 * before the next tick are gone unless they are due again.
 */
#include <algorithm>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "services/companion/availability.hpp"
#include "services/companion/patch_fields.hpp"

// What pages and the backend tell of whether the companion is there
namespace tarnivel::companion {

namespace {

// The result is a view on the text inside the value, so it mustn't outlive the payload. Longer
// texts are cut to 200 characters, not refused.
std::optional<std::string_view> read_text(const Json& value) {
    constexpr std::size_t longest = 200;
    const auto text = json_trimmed_text(value);
    return text ? std::optional(first_characters(*text, longest)) : std::nullopt;
}

// Takes the members of a patch that can be read, and leaves the others as they are.
class Patch {
public:
    explicit Patch(const Json& payload) : payload_(payload) {}

    void flag(std::string_view key, bool& field) const {
        field = read_patch_bool_lenient(payload_[key]).value_or(field);
    }
    // The width of the field picks the reader, so a number too large for 32 bits isn't squeezed
    // into a small counter.
    template <std::unsigned_integral Number>
    void number(std::string_view key, Number& field) const {
        if constexpr (sizeof field == sizeof(std::uint32_t))
            field = read_patch_u32(payload_[key]).value_or(field);
        else
            field = read_patch_u64(payload_[key]).value_or(field);
    }
    // A patch can replace a time, but not take one away.
    void time(std::string_view key, Availability::Time& field) const {
        if (const auto time = read_patch_u64(payload_[key])) field = time;
    }
    void text(std::string_view key, std::string& field) const {
        if (const auto text = read_text(payload_[key])) field = *text;
    }
    // Words that aren't known mean "idle". False when there is none.
    bool status(std::string_view key, std::string_view& field, Words known) const {
        // The field gets the matching word out of known, not the text of the payload, so the
        // record can keep the view after the payload is gone. Case doesn't matter: "Applied" is
        // stored as "applied", while "done" becomes "idle" and still returns true.
        const auto text = read_text(payload_[key]);
        if (!text) return false;
        const auto* const found = std::ranges::find(known, ascii_lower(*text));
        field = found == known.end() ? "idle" : *found;
        return true;
    }

private:
    // Only a reference: the payload has to live as long as the patch.
    const Json& payload_;
};

void patch_activation(Availability& state, const Patch& patch, std::uint64_t now_ms) {
    Availability::Activation& activation = state.activation;
    // The effects below follow only if the report has a status. A repeated "applied" moves the
    // completion time, but a repeated "requested" keeps the first start.
    if (patch.status("activationStatus", activation.status,
                     {"idle", "failed", "blocked", "applied", "disabled", "requested", "no_action"})) {
        if (activation.status == "applied") {
            state.features_active = true;
            activation.completed_at_ms = now_ms;
        } else if (one_of(activation.status, {"blocked", "disabled", "failed"})) {
            // The memory has to go as well, or the next follow_session that allows the runtime
            // would switch the features on again.
            state.features_active = state.lifecycle.features_were_active = false;
        } else if (activation.status == "requested" && !activation.started_at_ms) {
            activation.started_at_ms = now_ms;
        }
    }
    patch.text("activationReason", activation.reason);
    // Read after the status, so times sent along win over now_ms.
    patch.time("activationStartedAtMs", activation.started_at_ms);
    patch.time("activationCompletedAtMs", activation.completed_at_ms);
}

// Only copies; the effect comes with the next tick. "failed" lets initialise schedule another
// attempt, "completed" ends it.
void patch_deferred_init(Availability::DeferredInit& init, const Patch& patch) {
    patch.status("deferredInitStatus", init.status, {"idle", "failed", "running", "skipped", "scheduled", "completed"});
    patch.time("deferredInitStartedAtMs", init.started_at_ms);
    patch.time("deferredInitCompletedAtMs", init.completed_at_ms);
    patch.time("deferredInitDueAtMs", init.due_at_ms);
    patch.number("deferredInitAttemptCount", init.attempts);
}

// The probe goes by next_probe_at_ms and not by the status word, so only that time moves the next
// probe.
void patch_maintenance(Availability::Maintenance& maintenance, const Patch& patch) {
    patch.time("maintenanceEnteredAtMs", maintenance.entered_at_ms);
    patch.status("maintenanceResumeStatus", maintenance.resume_status,
                 {"idle", "waiting", "failed", "checking", "probe_due", "completed"});
    patch.text("maintenanceResumeReason", maintenance.resume_reason);
    patch.number("maintenanceResumeAttemptCount", maintenance.attempts);
    patch.time("maintenanceResumeLastProbeAtMs", maintenance.last_probe_at_ms);
    patch.time("maintenanceResumeNextProbeAtMs", maintenance.next_probe_at_ms);
}

// Recovery ends with the two pending flags. A report that says just "completed" leaves the state
// "recovering", because is_recovering doesn't look at the word.
void patch_lifecycle(Availability::Lifecycle& lifecycle, const Patch& patch) {
    patch.flag("lifecycleSuspended", lifecycle.suspended);
    patch.text("lifecycleGateReason", lifecycle.gate_reason);
    patch.flag("lifecycleRuntimeFeaturesWereActivated", lifecycle.features_were_active);
    patch.number("lifecycleResumeGeneration", lifecycle.resume_generation);
    patch.status("lifecycleResumeStatus", lifecycle.resume_status,
                 {"idle", "failed", "completed", "reconnecting", "reconnect_pending", "deferred_init_pending",
                  "deferred_init_running", "waiting_for_interactive"});
    patch.text("lifecycleResumeReason", lifecycle.resume_reason);
    patch.flag("lifecycleReconnectPending", lifecycle.reconnect_pending);
    patch.flag("lifecycleDeferredInitPending", lifecycle.deferred_init_pending);
    patch.number("lifecycleReconnectAttemptCount", lifecycle.attempts);
    patch.time("lifecycleReconnectLastAttemptAtMs", lifecycle.last_attempt_at_ms);
    patch.time("lifecycleReconnectNextAttemptAtMs", lifecycle.next_attempt_at_ms);
    patch.time("lifecycleResumeCompletedAtMs", lifecycle.completed_at_ms);
}

}

void Availability::tick(const Json& payload, std::uint64_t now_ms) {
    const std::string_view reason = read_text(payload["reason"]).value_or("availability_tick");
    const std::uint64_t probe_pause_ms = read_patch_u64(payload["maintenanceResumeIntervalMs"]).value_or(30'000);
    // Without a value of its own the reconnect takes the probe's pause, but at least a second: a
    // probe interval of 200 gives 1000 here. A value that is sent is taken as it is.
    const std::uint64_t reconnect_pause_ms =
        read_patch_u64(payload["lifecycleReconnectIntervalMs"]).value_or(std::max<std::uint64_t>(probe_pause_ms, 1000));
    // What was to wait until a time that a clock set back takes for far away, is due.
    if (last_tick_at_ms && clock_went_back(*last_tick_at_ms, now_ms)) {
        // A due time of 50000 becomes 20000 when the clock now says 20000, and is reached in this
        // very tick. It has to happen before last_tick_at_ms is overwritten.
        for (Time* const due : {&maintenance.next_probe_at_ms, &lifecycle.next_attempt_at_ms, &deferred_init.due_at_ms})
            if (*due) *due = std::min(**due, now_ms);
    }
    pending_actions.clear();
    last_tick_at_ms = now_ms;
    last_change.reason = clip_text_or_default(reason);
    // During maintenance neither a reconnect nor a deferred init is named.
    if (maintenance_active)
        probe_maintenance(reason, probe_pause_ms, now_ms);
    else
        recover(reconnect_pause_ms, read_patch_u64(payload["deferredInitDelayMs"]).value_or(1500), now_ms);
    finish(now_ms);
}

// Anything but an object changes nothing, not even the time of the last change.
void Availability::patch(const Json& payload, std::uint64_t now_ms) {
    if (!payload.is_object()) return;
    const Patch patch(payload);
    const bool waited = queue_waiting, was_in_maintenance = maintenance_active;
    patch.flag("runtimeAllowed", runtime_allowed);
    patch.flag("runtimeFeaturesActivated", features_active);
    patch.flag("queueWaiting", queue_waiting);
    // Only a first guess: queueFinishedAtMs, read further down, replaces it. The same goes for the
    // start of maintenance.
    if (waited && !queue_waiting) queue_finished_at_ms = now_ms;
    patch.flag("maintenanceActive", maintenance_active);
    if (!was_in_maintenance && maintenance_active) maintenance.entered_at_ms = now_ms;
    patch.flag("rebindRequired", rebind_required);
    patch.flag("forceLogoutRequired", force_logout_required);
    patch_activation(*this, patch, now_ms);
    patch.time("queueFinishedAtMs", queue_finished_at_ms);
    patch_deferred_init(deferred_init, patch);
    patch_maintenance(maintenance, patch);
    patch_lifecycle(lifecycle, patch);
    // A list that is sent replaces the old one as a whole.
    if (const auto actions = read_patch_texts(payload["pendingActions"])) {
        pending_actions.clear();
        // The view points into a temporary made for this call, which lives until the end of the
        // statement, long enough to be copied into the list.
        for (const std::string& action : *actions) pending_actions.emplace_back(*read_text(action));
    }
    patch.time("lastTickAtMs", last_tick_at_ms);
    patch.text(read_text(payload["reason"]) ? "reason" : "lastTransitionReason", last_change.reason);

    // After all members have been read, as each may have set a blocking flag. A report with
    // "applied" and queueWaiting true first switches features on in patch_activation, then off
    // here, and ends as "queueing".
    if (lifecycle.suspended) runtime_allowed = false;
    if (queue_waiting || maintenance_active || rebind_required || lifecycle.suspended || force_logout_required)
        features_active = false;
    finish(now_ms);
}

}
