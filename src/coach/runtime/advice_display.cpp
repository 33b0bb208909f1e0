/*
 * Puts tips and strategic advice on the player's screen. A tip is first admitted under the live
 * lock, which may strip its status and notes it as the latest, and is then built into a card and
 * sent without the lock. What follows, such as notes, the settled reminder and the pilot's report,
 * happens when the card was really shown. Callers must hold neither the live lock nor that of
 * mainline_requests, since both are taken here.
 */
#include "coach/runtime/advice_display.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "coach/advice/support_pilot_events.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/guidance/coach_note.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/guidance/guidance_card.hpp"
#include "coach/guidance/live_guidance.hpp"
#include "coach/runtime/request_upkeep.hpp"
#include "coach/runtime/shown_cards.hpp"

namespace tarnivel::coach {

namespace {

void remove_status(Json& tip) {
    for (const char* key : {"statusBubble", "status_bubble", "statusTone", "status_tone"}) tip.erase(key);
    // The nested decisions are checked through a const view, so a missing one isn't created just
    // to have its status erased.
    for (const char* decision : {"liveDecision", "live_decision"})
        if (std::as_const(tip)[decision].is_object())
            for (const char* key : {"statusBubble", "status_bubble"}) tip.member(decision).erase(key);
}

// Whether the tip still holds. A status that the player doesn't want, or that nobody has chosen, is taken from it.
bool admit_tip(CoachRuntime& coach, Json& tip, std::string_view trigger) {
    // A tip without the show field passes this; an explicit false alone holds it back.
    if (!should_display_tip(tip) || std::as_const(tip)["show"].as_bool() == false) return false;
    const std::uint64_t now = coach.now_ms();
    // This is a reference, so it has to be read before remove_status changes the tip. The reminder
    // below is a copy.
    const Json& action = status_action_decision(tip);
    const Json reminder = std::as_const(tip)["reminderDecision"];
    const bool is_reminder = trigger.ends_with("_reminder");
    const bool has_status =
        action.is_object() &&
        role_feature_enabled(coach.services.settings, match_role_named(text_of(action["role"])), "statusLights");
    const auto state = coach.live.lock();
    // With a reminder decision, that reminder must still hold. Without one, a trigger ending in
    // "_reminder" is refused and other tips pass.
    if (reminder.is_object() ? !short_reminder_holds(state->short_reminder, reminder, now) : is_reminder) return false;
    // This applies even if the player has the status lights off: a tip whose action has lost its
    // authority is dropped, not just stripped.
    if (!action.is_null() && !status_authority_revision(state->status_authority, tip, now)) return false;

    // A reminder is remembered as displayed, and a tip without a reminder decision clears that. A
    // tip that carries one under another trigger leaves it as it was.
    if (is_reminder || !reminder.is_object())
        state->short_reminder.displayed = reminder.is_object() ? reminder : Json();
    if (!has_status) remove_status(tip);
    state->tick.tips.last_request_ms = now;  // the next tip leaves the player time for this one
    // This is checked after the stripping above, so a removed status doesn't count as shown.
    if (!status_bubble_of(tip).empty()) state->shown.status_since_clear = true;
    return true;
}

bool emit_tip(CoachRuntime& coach, const Json& tip, std::string_view trigger) {
    Json card = build_tip_card(tip, trigger, coach.now_ms());
    attach_guidance_speech(coach.services, coach.live, card);
    // If the card is refused, no decision event is recorded and the caller learns of it through
    // false.
    if (!show_live_guidance(coach.services, card)) return false;
    record_runtime_decision_event(coach.services, build_live_guidance_runtime_event(tip, trigger));
    log::info({"tarnivel_app_lib::realtime_coach"}, "live-guidance-update emitted for realtime tip",
              {{"trigger", trigger}, {"priority_key", std::as_const(card)["priorityKey"]}});
    return true;
}

bool emit_advice(CoachRuntime& coach, const Json& tip, std::string_view trigger) {
    const Json& decision = tip["supportDecisionPilot"];
    if (!decision.is_object()) return emit_tip(coach, tip, trigger);
    // Swaps in the decision that reports are expected on and gives back the one before. The lock
    // is held for the swap alone, as emit_tip needs it afterwards.
    const auto expect_reports_on = [&](Json shown) {
        return std::exchange(coach.live.lock()->support_pilot.shown, std::move(shown));
    };
    Json before = expect_reports_on(decision);  // the page tells at once that the player has seen it
    if (emit_tip(coach, tip, trigger)) return true;
    // The card wasn't shown, so reports on the earlier decision are expected again.
    expect_reports_on(std::move(before));
    return false;
}

// The short reminder of the same moment has nothing left to ask for.
void settle_short_reminder(CoachRuntime& coach, std::string_view voice_opportunity_key) {
    // The two locks are taken one after the other and not nested, and the memory update is applied
    // with both released.
    const auto id = withdraw_short_reminder_for_advice(coach.live.lock()->short_reminder, voice_opportunity_key);
    if (!id) return;
    const auto settled = coach.mainline_requests.lock()->release_request_slot(realtime_tip_kind, *id);
    if (settled) apply_coach_memory_updates(coach, {*settled});
}

// A decision that the backend tries out on a support
void begin_pilot(CoachRuntime& coach, const StrategicTip& advice) {
    const Json& decision = advice.tip["supportDecisionPilot"];
    if (!decision.is_object()) return;
    std::optional<std::uint64_t> seen_at_ms;
    {
        const auto state = coach.live.lock();
        SupportPilotState& pilot = state->support_pilot;
        // The showing is counted even if the pilot can't give a game time for the delivery.
        pilot.shown_at_ms.push_back(coach.now_ms());
        seen_at_ms = support_pilot_delivery_game_time_ms(pilot);
    }
    // The fallback is the game time at which the decision was observed, or 0 if it doesn't say.
    if (!seen_at_ms) seen_at_ms = game_time_ms(decision["observedAtGameTime"].as_f64().value_or(0));
    // The event is built as the task is made, because decision refers into advice, which may be
    // gone when the task runs.
    coach.services.tasks.start(
        "support decision", [&services = coach.services, token = advice.token,
                             event = delivered_decision_event(decision, *seen_at_ms)](const Scope& scope) {
            (void)post_support_pilot_event(services, scope, token, event);  // nobody waits for this report
        });
}

}

void show_realtime_tip(CoachRuntime& coach, const Json& tip, std::string_view trigger) {
    Json shown = tip;
    if (!admit_tip(coach, shown, trigger)) return;
    coach.mainline_requests.lock()->set_pending(realtime_tip_kind);
    // The card uses the admitted copy, while the note is made from the tip as it came, with its
    // status.
    if (emit_tip(coach, shown, trigger)) keep_coach_note(coach.services, coach.live, tip, trigger, "realtime_tip");
}

void display_advice(CoachRuntime& coach, StrategicTip advice) {
    Json& tip = advice.tip;
    tip.set("voiceOpportunityKey", advice.voice_opportunity_key);
    // The key is set before this copy is made, so both have it. Admission strips the copy alone,
    // and tip stays whole for the records below.
    Json shown = tip;
    const bool is_shown = admit_tip(coach, shown, advice.trigger) && emit_advice(coach, shown, advice.trigger);
    if (!is_shown) {
        // A tip that wasn't shown is recorded as such if somebody asked for a record. The short
        // reminder stays, since nothing has taken its place.
        if (advice.record_response) advice.record_response("not_emitted", tip);
        return;
    }
    // The note is added under both spellings before the response is recorded as displayed, so that
    // the record includes it.
    if (const auto note = build_delivered_strategy_note(tip, advice.trigger, coach.now_ms()))
        for (const char* key : {"coachNote", "coach_note"}) tip.set(key, *note);
    settle_short_reminder(coach, advice.voice_opportunity_key);
    if (advice.record_response) advice.record_response("displayed", tip);
    keep_coach_note(coach.services, coach.live, tip, advice.trigger, "strategic_tip");
    begin_pilot(coach, advice);
}

}
