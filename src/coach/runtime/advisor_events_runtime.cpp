/*
 * Turns the advisor part of the live state into timers for the pages and spoken notices for the
 * player. A tick evaluates that state under the lock, sends the timers out, and wraps the notices
 * as voice-only cards that wait in the job queue. The resources setting is asked once before
 * queueing and again at delivery, since a job runs later than its tick. The same state also
 * answers whether a line of speech would run into an announcement, which lets a supply reminder
 * give way.
 */
#include "coach/runtime/advisor_events_runtime.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "coach/context/job_queue.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/guidance/live_guidance.hpp"
#include "coach/reminders/rules/rule_roles.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/speech/copy.hpp"
#include "coach/speech/decision_speech.hpp"
#include "coach/speech/voice_receipts.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach::advisor_events_runtime"};
// In milliseconds. An observation older than this is no longer carried forward to guess the
// present game time.
constexpr std::uint64_t observation_holds_ms = 3000;
constexpr std::uint64_t usual_speech_ms = 8000;

bool resources_are_told(const CoachServices& services) {
    return settings::system_reminder_enabled(services.settings, "resources");
}

// Runs as a job. A card that is refused still leaves a receipt with the reason, the setting being
// asked before the other refusals.
void deliver_advisor_notice(const CoachServices& services, GuardedLiveState& live, const Json& card) {
    if (!resources_are_told(services)) return record_coach_voice_receipt(services, card, "system_reminder_disabled");
    if (const auto reason = refusal_to_show(services, live, card))
        return record_coach_voice_receipt(services, card, *reason);
    log::info(target, "objective notice emitted", {{"decision", card["advisorNoticeDecision"]}});
    show_live_guidance(services, card);
}

}

bool objective_advisory_due_within(const AdvisorEventsState& state, std::uint64_t now_ms, std::uint64_t speech_ms) {
    // The order matters: the times are unsigned, so an observation stamped later than now would
    // wrap to a huge age if it were subtracted first.
    if (!state.available || now_ms < state.observed_at_ms || now_ms - state.observed_at_ms > observation_holds_ms)
        return false;
    // Carries the game clock forward: last seen at 600 s and observed 1500 ms ago gives 601.5 s.
    const double now = state.last_game_time + static_cast<double>(now_ms - state.observed_at_ms) / 1000;
    // Two seconds of margin after the speech, ten at most: 3000 ms of speech looks 5 s ahead,
    // while 8000 ms and 12000 ms both look 10 s ahead.
    const double window = std::min(static_cast<double>(speech_ms) / 1000 + 2, 10.0);
    return std::ranges::any_of(state.timers, [&](const ObjectiveTimer& timer) {
        const auto lead = objective_advisory_lead_secs(timer.objective);
        if (!lead || !objective_call_applies(state.role, timer.objective) ||
            state.announced_windows.contains(objective_window_key(timer)))
            return false;
        // With a spawn at 1200 s, a lead of 60 s and now at 1133 s, the call is due in 7 s and
        // falls inside a 10 s window. At 1141 s the result is negative, so a call whose moment has
        // gone by holds nothing back.
        const double due_in = timer.spawns_at - *lead - now;
        return due_in >= 0 && due_in < window;
    });
}

void run_advisor_notices_tick(const CoachServices& services, GuardedLiveState& live, const TickView& tick) {
    std::vector<Json> notices;
    Json timers;
    {
        const auto state = live.lock();
        notices = evaluate_advisor_events(state->advisor, tick);
        timers = build_objective_timers_payload(state->advisor);
    }
    // Pages take the timers as they are, without a list around them. A page that isn't there needs none.
    bridge::emit_to_all(services.application, "coach-objective-timers-update", timers);
    // These checks come after the evaluation and the timers, so pages still get their timers when
    // the notices are switched off.
    if (notices.empty() || !role_feature_enabled(services.settings, tick.role, "liveBubbles") ||
        !resources_are_told(services))
        return;

    for (Json& notice : notices) {
        // The notice is copied here and moved into the card below, so this step has to come first.
        // The lock is let go at the end of the statement.
        lineup_cues_observe_decisions(live.lock()->notices.lineup, Json::object({{"advisorNoticeDecision", notice}}),
                                      tick.game_key, tick.now_ms);
        Json card = with_locale_field(services.settings, Json::object({{"show", true},
                                                                       {"displayMode", "voice_only"},
                                                                       {"trigger", "objective_spawn_notice"},
                                                                       {"advisorNoticeDecision", std::move(notice)}}));
        finalize_decision_speech(card, tick.game_key, match_role_label(tick.role), tick.now_ms);
        // The job keeps its own services and card but refers to the live state, which must outlive
        // the queued jobs. Whatever needs the tick is done before this point.
        services.jobs.add(
            [services, &live, card = std::move(card)](const Scope&) { deliver_advisor_notice(services, live, card); });
    }
}

Json objective_timers_snapshot(const GuardedLiveState& live) {
    return build_objective_timers_payload(live.lock()->advisor);
}

bool supply_reminder_yields_to_objective(const CoachServices& services, const GuardedLiveState& live,
                                         const Json& coach_decision, std::uint64_t now_ms) {
    const Json& speech = coach_decision["speech"];
    if (coach_decision["trigger"].as_text() != "supply_planning_reminder" || speech["topic"].as_text() != "supply" ||
        !resources_are_told(services))
        return false;
    // A line without an estimated duration counts as 8000 ms, which already reaches the full
    // ten-second window.
    return objective_advisory_due_within(live.lock()->advisor, now_ms,
                                         speech["estimatedDurationMs"].as_u64().value_or(usual_speech_ms));
}

}
