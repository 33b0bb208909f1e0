/*
 * Takes the status chosen for a tick and decides what the outcome shows, clears or merely records.
 * The evaluation is recorded first, then the jungle call runs, and only then is one display path
 * taken: unconfirmed copy is held back, a jungler's status also updates the light and live
 * records, other roles go through the display gate, and no status leads to a clear. The authority
 * revision in the live state ties clears to what was shown before.
 */
#include "coach/runtime/status/status_delivery.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/context/status_copy.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/runtime/status/jungle_call_tick.hpp"

namespace tarnivel::coach {

namespace {

// Whoever hears of it takes no role for any.
std::string known_role(const TickView& tick) {
    return tick.role == MatchRole::unknown ? std::string() : std::string(match_role_label(tick.role));
}

// Looks at both keys, since either may carry the name; a key that is missing or not text is read
// as empty.
bool is_gank_status(const Json& status) {
    const Json& bubble = status_bubble_of(status);
    for (const char* key : {"stateKey", "copyId"}) {
        const std::string_view text = bubble[key].as_text().value_or("");
        if (text.starts_with("gank_window") || text.starts_with("countergank")) return true;
    }
    return false;
}

void record_evaluation(const Json& decision, const TickView& tick, bool is_unconfirmed, StatusOutcome& outcome) {
    Json event = build_status_bubble_runtime_event(decision, match_role_label(tick.role), tick.game_time, "evaluated");
    if (is_unconfirmed) event.set("displaySuppressed", "unconfirmed_copy");
    outcome.events.push_back(std::move(event));
}

// As if there were no status; but the first one of each kind is noted.
void keep_unshown(CoachLiveState& state, const TickView& tick, const StatusConditions& conditions,
                  const ChosenStatus& chosen, StatusOutcome& outcome) {
    const std::uint64_t revision = state.status_authority.revision;
    // The revision is stored on every call, but the decision is noted only when it differs from
    // the stored one. Ticks under the same revision add no further note.
    if (std::exchange(state.shown.noted_revision, revision) != revision) outcome.note = *chosen.decision;
    state.jungle.live.reset();
    state.status.last_occlusion = conditions.status_lights ? chosen.occlusion : Json();
    // Rules own the lights here, so no clear is sent, but the memories above are still reset.
    if (conditions.lights_in_rules) return;
    outcome.clears.push_back({.role = known_role(tick),
                              .game_time = tick.game_time,
                              .reason = "no_status_candidate",
                              .status_version = status_authority_epoch_json(state.status_authority),
                              .position_estimate = state.status.last_occlusion});
}

// When the gate holds a status back nothing is put in the outcome, not even a clear, so whatever
// is showing isn't disturbed.
void show_now_and_then(CoachLiveState& state, const TickView& tick, const Json& decision, StatusOutcome& outcome) {
    if (gank_display_gate(state.status.gank_display, text_of(decision["priorityKey"]), tick.now_ms,
                          action_decision_expires_at_ms(decision)))
        outcome.status_to_show = decision;
}

void update_live_record(JungleLiveRecord& live, std::shared_ptr<const Json> decision) {
    const Json& authority = (*decision)["runtimeAuthority"];
    live.runtime_authority = authority;
    live.live_verdict = authority["jungleLiveVerdict"];
    live.live_state = authority["jungleLiveState"];
    live.status = std::move(decision);
}

void show_jungle(CoachLiveState& state, const TickView& tick, const StatusConditions& conditions,
                 const std::shared_ptr<const Json>& shared, StatusOutcome& outcome) {
    const Json& decision = *shared;
    // Points at the bubble but shares ownership of the whole decision, so a light that keeps this
    // pointer can't outlive the Json it points into.
    const std::shared_ptr<const Json> bubble(shared, &status_bubble_of(decision));
    if (auto light = share_status_light_entry(bubble, tick.now_ms, tick.game_time)) {
        // Copied here before the move below empties the pointer. The last gank light therefore
        // survives later lights of other kinds.
        if (light->state_key.starts_with("gank") || light->state_key == "countergank")
            state.status.last_gank_light = light;
        state.shown.last_light = std::move(light);
    }
    // Refreshes a live record that exists but never creates one.
    if (state.jungle.live) update_live_record(*state.jungle.live, shared);
    // The records above are kept up even when the coach shows no lights itself; only the display
    // is skipped.
    if (!conditions.status_lights) return;
    if (is_gank_status(decision))
        show_now_and_then(state, tick, decision, outcome);
    else
        outcome.clears.push_back(update_status_display(state, tick, "non_gank_jungle_status"));
}

}

// Lets a status through unless it repeats the last one within 1200 ms. A new key passes at once,
// and so does a renewal with a later expiry when the old one has at most 1100 ms left. Shown at
// 10000 until 13000, the same key at 10500 is refused. Had it been shown until 11500, a later
// expiry would pass at 10500. A refusal leaves the gate as it was, so waiting is counted from the
// last show.
bool gank_display_gate(GankDisplayGate& gate, std::string_view key, std::uint64_t now_ms, std::uint64_t expires_at_ms) {
    constexpr std::uint64_t between_shows_ms = 1200, still_shown_ms = 1100;
    // An expired status is refused whatever its key.
    if (expires_at_ms <= now_ms) return false;
    const bool is_same = key == gate.key && gate.shown_at_ms != 0;
    const bool is_later = expires_at_ms > gate.expires_at_ms;
    const bool is_repeated = is_same && (!is_later || now_ms + still_shown_ms < gate.expires_at_ms);
    if (is_repeated && !has_passed(gate.shown_at_ms, now_ms, between_shows_ms)) return false;
    gate = {std::string(key), now_ms, expires_at_ms};
    return true;
}

// How much is forgotten depends on the reason. Without a candidate, occlusion and presence are
// kept and the top lane memory is reset; a visibility change does the reverse; any other reason
// resets all three.
StatusClear update_status_display(CoachLiveState& state, const TickView& tick, std::string_view reason) {
    const bool is_visibility = reason == "status_visibility_changed";
    if (reason != "no_status_candidate") {
        state.occlusion = {};
        state.presence = {};
    }
    if (!is_visibility) state.lanes.top = {};
    StatusAuthorityMemory& authority = state.status_authority;
    // Raised before the version is read below, so the clear carries the new revision.
    if (is_visibility) {
        ++authority.revision;
        authority.issued_at_ms = tick.now_ms;
    }
    return {.role = known_role(tick),
            .game_time = tick.game_time,
            .reason = reason,
            .status_version = status_authority_epoch_json(authority)};
}

void deliver_status(CoachLiveState& state, const TickView& tick, const StatusConditions& conditions,
                    const ChosenStatus& chosen, StatusOutcome& outcome) {
    const Json& decision = *chosen.decision;
    const bool is_unconfirmed = is_unconfirmed_copy(decision["statusBubble"]["copyId"].as_text().value_or(""));
    if (!decision.is_null()) record_evaluation(decision, tick, is_unconfirmed, outcome);
    static const Json none;
    // Runs without a status too, so that a call can end and its light can go out. Unconfirmed copy
    // is passed as null and can't give rise to a call.
    run_jungle_call_tick(state, tick, is_unconfirmed ? none : decision, chosen.visual_evidence,
                         conditions.reminder_lights, outcome);
    // The order matters: unconfirmed copy must be caught before any branch that shows. Two cases
    // fall through with nothing to do: a status for another role while the coach's lights are off,
    // and no status while the user's rules own the lights.
    if (is_unconfirmed)
        keep_unshown(state, tick, conditions, chosen, outcome);
    else if (!decision.is_null() && tick.role == MatchRole::jungle)
        show_jungle(state, tick, conditions, chosen.decision, outcome);
    else if (!decision.is_null() && conditions.status_lights)
        show_now_and_then(state, tick, decision, outcome);
    else if (decision.is_null() && !conditions.lights_in_rules)
        outcome.clears.push_back(update_status_display(state, tick, "no_status_candidate"));
}

}
