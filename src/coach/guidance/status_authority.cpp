/*
 * Decides which status is shown and numbers it with a revision, keeping its state from call to
 * call in StatusAuthorityMemory. decide_status_authority turns away stale input, builds a
 * Candidate, counts the observation, settles the wording and compares the surface key with the
 * remembered one: a new key raises the revision. A call to act, tone "go", is shown as "prepare"
 * until enough distinct observations have agreed for long enough. note_native_clear empties the
 * memory, and the last two functions only read it.
 */
#include "coach/guidance/status_authority.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/context/status_bubble.hpp"
#include "coach/context/status_copy.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t longest_fresh_ms = 3000, shown_for_ms = 3000, settled_after_ms = 1000;
// verify_first adds this gate and lacks_only_time looks for it, so both must use the same text.
constexpr std::string_view unsettled_gate = "stable_distinct_observations";

// A status that may be shown
struct Candidate {
    Candidate(Json from, const StatusAuthorityInput& input)
        : bubble(std::move(from)),
          state_key(json_first_string(bubble, {"stateKey", "state_key", "state"})),
          role_decision(status_role_decision(bubble, input.role, state_key, input.observation_key)),
          action(status_action(role_decision, state_key)) {
        // Without an array in the decision the member stays an empty array, so that push and size
        // can be used on it.
        const Json& missing = std::as_const(role_decision)["missingGates"];
        if (missing.is_array()) missing_gates = missing;
    }

    std::string tone() const { return std::string(text_of(bubble["tone"])); }

    // Equal texts are the same decision.
    std::string signature(std::string_view role) const {
        // Leaves out times and the observation key, so the same decision seen again gives the same
        // text. It must be taken before the wording is settled: a "go" that is then shown as
        // "prepare" is still counted as "go".
        return Json::array({role, action.action, action.candidate, action.lane, action.champion, action.objective,
                            tone(), state_key, bubble["label"], bubble["short"], role_decision["missingGates"],
                            role_decision["blockedGates"], role_decision["opponentHealthBinding"],
                            role_decision["spacePolicy"]})
            .to_text();
    }

    // A call to act that has only just come up
    void verify_first(std::string_view role) {
        bubble.set("tone", "prepare");
        apply_status_copy(bubble, lookup_status_label("{state_key}.verifying", role == "JUNGLE" ? 1 : 0),
                          {.role = role});
        // Only the bubble gets the suffix; the state_key member keeps the name that the signature
        // was made with.
        bubble.set("stateKey", state_key + "_verifying");
        missing_gates.push(unsettled_gate);
    }

    // True for a "prepare" that nothing blocks and that waits for further observations alone. A
    // decision without an array of blocked gates doesn't qualify.
    bool lacks_only_time() const {
        const Json& blocked = role_decision["blockedGates"];
        return tone() == "prepare" && blocked.is_array() && blocked.empty() && missing_gates.size() == 1 &&
               missing_gates[0].as_text() == unsettled_gate;
    }

    // Takes over the words and the action of what is on show, while tone, evidence and the rest
    // stay those of the new bubble.
    void keep_wording(const Json& previous) {
        const Json& shown = previous["statusBubble"];
        for (const char* key : {"label", "short", "stateKey", "copyId", "situation", "options"})
            bubble.set(key, shown[key]);
        bubble.set("detail", shown["short"]);
        if (const auto shown_action = status_action_decision(previous)["action"].as_text())
            action.action = *shown_action;
    }

    // Members are initialised in this order, and each of the first four is made from those before
    // it, so the order of the declarations must stay.
    Json bubble;
    std::string state_key;
    Json role_decision;
    StatusAction action;
    Json missing_gates = Json::array();
};

// The test against now_ms comes before the subtraction, so the age can't fall below zero. A
// caller's limit of 5000 ms is cut to 3000: an observation from 10000 is fresh at 12500 but not at
// 13001.
bool is_fresh(const StatusAuthorityInput& input) {
    return !input.observation_key.empty() && input.observed_at_ms <= input.now_ms &&
           input.now_ms - input.observed_at_ms <= std::min(input.fresh_for_ms, longest_fresh_ms);
}

// True when this observation hasn't been counted for the decision yet.
bool count_observation(StatusAuthorityMemory& memory, std::string signature, const StatusAuthorityInput& input) {
    // Another decision starts again from nothing. Forgetting the last key lets the present
    // observation count as the first one for it.
    if (signature != memory.signature) {
        memory.signature = std::move(signature);
        memory.since_ms = input.observed_at_ms;
        memory.distinct_observations = 0;
        memory.last_observation_key.clear();
    }
    // Only the key counted last is remembered: the keys a, a, b make two observations.
    if (memory.last_observation_key == input.observation_key) return false;
    memory.last_observation_key = input.observation_key;
    ++memory.distinct_observations;
    return true;
}

// Needs both the count and the time. First seen at 10000, a second observation at 10600 isn't
// enough, but one at 11100 is.
bool is_settled(const StatusAuthorityMemory& memory, std::uint64_t observed_at_ms) {
    return memory.distinct_observations >= 2 && has_passed(memory.since_ms, observed_at_ms, settled_after_ms);
}

// Whether what is shown already tells the player to get ready for the same thing.
bool can_hold_previous_status_copy(const Json& previous, const StatusAction& next, const StatusAuthorityInput& input) {
    // The earlier status must be an unexpired "prepare" for the same role, and agree in action,
    // lane, champion and objective.
    const Json& decision = status_action_decision(previous);
    const Json& bubble = previous["statusBubble"];
    if (decision.is_null() || bubble["tone"].as_text() != "prepare" ||
        bubble["evidence"]["roleDecision"]["limitingCause"].as_text() == "lane_position_safe" ||
        input.now_ms >= action_decision_expires_at_ms(previous) || decision["role"].as_text() != input.role)
        return false;
    // A decision without a candidate action is compared by its action instead.
    const std::string_view candidate = text_of(decision["candidateAction"]);
    return (candidate.empty() ? text_of(decision["action"]) : candidate) == next.candidate &&
           decision["targetLane"] == next.lane && decision["targetChampion"] == next.champion &&
           decision["targetObjective"] == next.objective;
}

// What identifies the surface that the player sees. Its wording may be that of the one before.
std::string settle_wording(Candidate& candidate, const StatusAuthorityMemory& memory,
                           const StatusAuthorityInput& input) {
    const bool is_unsettled =
        candidate.tone() == "go" && !input.skip_stabilization && !is_settled(memory, input.observed_at_ms);
    if (is_unsettled) candidate.verify_first(input.role);
    if (!memory.last_copy_unconfirmed && candidate.lacks_only_time() &&
        can_hold_previous_status_copy(memory.last_payload, candidate.action, input)) {
        candidate.keep_wording(memory.last_payload);
        // The old surface key keeps the revision as it is, because the player goes on seeing the
        // same words.
        return memory.surface_key;
    }
    // The flag at the end changes from true to false once the call has settled, so the step from
    // "prepare" to "go" raises the revision although the signature is the same.
    return fmt::format("{}:{}", memory.signature, is_unsettled);
}

Json clear(StatusAuthorityMemory& memory, std::uint64_t now_ms) {
    note_native_clear(memory, now_ms);
    return {};
}

}

Json decide_status_authority(StatusAuthorityMemory& memory, Json status, const StatusAuthorityInput& input) {
    const std::uint64_t now = input.now_ms;
    memory.last_now_ms = now;
    // The clearing comes first, since it may fill in an epoch of its own, which the next line
    // replaces. The revision goes on counting across epochs.
    if (memory.epoch != input.epoch) {
        note_native_clear(memory, now);
        memory.epoch = input.epoch;
    }
    if (status.is_null() || !is_fresh(input)) return clear(memory, now);
    // A status without a bubble gives null but leaves the memory alone, unlike null or stale
    // input, which clears it.
    if (!first_member(status, {"statusBubble", "status_bubble"})) return {};
    Json* bubble = changeable_status_bubble(status);
    if (!bubble) return clear(memory, now);

    // Moves the bubble out of the status; stamp_status gives it back further down. The count must
    // be updated before settle_wording, which reads it together with the new signature.
    Candidate candidate(std::move(*bubble), input);
    const bool is_new = count_observation(memory, candidate.signature(input.role), input);
    std::string surface_key = settle_wording(candidate, memory, input);
    if (surface_key != memory.surface_key) {
        ++memory.revision;
        memory.surface_key = std::move(surface_key);
        memory.issued_at_ms = now;
    } else if (!is_new) {
        // Nothing has changed and the observation is known, so the same payload is repeated until
        // it expires. A new observation of the same surface goes on below and gets a later expiry
        // under the old revision.
        return now < action_decision_expires_at_ms(memory.last_payload) ? memory.last_payload : clear(memory, now);
    }
    const DecisionMoment moment{.role = input.role,
                                .epoch = memory.epoch,
                                .observation_key = input.observation_key,
                                .revision = memory.revision,
                                .issued_at_ms = memory.issued_at_ms,
                                .observed_at_ms = input.observed_at_ms,
                                .expires_at_ms = input.observed_at_ms + shown_for_ms,
                                .now_ms = now,
                                .game_time = input.game_time};
    // An observation from 10000 expires at 13000. At exactly 13000 it still passes is_fresh, so
    // this check is what stops it.
    if (now >= moment.expires_at_ms) return clear(memory, now);

    // Must come before stamp_status, because the tone is read from the bubble that is moved there.
    const Json decision = build_action_decision(candidate.role_decision, candidate.action, candidate.tone(),
                                                std::move(candidate.missing_gates), moment);
    stamp_status(status, std::move(candidate.bubble), decision, moment);
    // Remembered for the next call, which then doesn't hold this wording, and for
    // status_authority_revision, which then refuses it.
    memory.last_copy_unconfirmed = is_unconfirmed_copy(text_of(std::as_const(status)["statusBubble"]["copyId"]));
    memory.last_payload = status;
    return status;
}

std::uint64_t note_native_clear(StatusAuthorityMemory& memory, std::uint64_t now_ms) {
    // A clear before the first decision still needs an epoch to be reported under, so one is made
    // from the time.
    if (memory.epoch.empty()) {
        memory.epoch = "native-clear:" + std::to_string(now_ms);
        memory.issued_at_ms = now_ms;
    }
    // The revision rises only when there was something to take away: from 4 a clear goes to 5, and
    // a second one right after it stays at 5.
    if (!memory.last_payload.is_null() || !memory.surface_key.empty()) {
        ++memory.revision;
        memory.issued_at_ms = now_ms;
    }
    memory.last_payload = {};
    memory.last_copy_unconfirmed = false;
    memory.surface_key.clear();
    // An empty signature makes count_observation start anew and set since_ms, which therefore
    // needn't be reset here.
    memory.signature.clear();
    memory.last_observation_key.clear();
    memory.distinct_observations = 0;
    return memory.revision;
}

Json status_authority_epoch_json(const StatusAuthorityMemory& memory) {
    return Json::object({{"epoch", memory.epoch}, {"revision", memory.revision}, {"issuedAtMs", memory.issued_at_ms}});
}

// Tells whether the given status is still the one on show: same epoch, revision and role, with
// neither of the two expired. It is false when either has no decision.
bool status_authority_revision(const StatusAuthorityMemory& memory, const Json& status, std::uint64_t now_ms) {
    const Json& asked = status_action_decision(status);
    const Json& shown = status_action_decision(memory.last_payload);
    if (memory.last_copy_unconfirmed || asked.is_null() || shown.is_null()) return false;
    const bool is_same =
        asked["epoch"] == shown["epoch"] && asked["revision"] == shown["revision"] && asked["role"] == shown["role"];
    return is_same && now_ms < action_decision_expires_at_ms(status) &&
           now_ms < action_decision_expires_at_ms(memory.last_payload);
}

}
