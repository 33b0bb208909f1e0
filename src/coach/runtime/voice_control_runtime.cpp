/*
 * Registers the named operations through which windows query the running coach. Handlers that need
 * the coach look it up among the application's managed objects at call time, so registration
 * doesn't depend on one being there. Those that need only the coach and the payload share one
 * wrapper, which turns a missing coach into a failure; the others take the whole call because they
 * also need its window, settings or bridge. Live state is read under its lock.
 */
#include "coach/runtime/voice_control_runtime.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/runtime/advice/mainline_narration.hpp"
#include "coach/runtime/advisor_events_runtime.hpp"
#include "coach/runtime/coach_runtime.hpp"
#include "coach/runtime/enemy_skills_runtime.hpp"
#include "coach/runtime/lane_return_timers.hpp"
#include "coach/runtime/phase_notice_voice.hpp"
#include "coach/runtime/questions/question_operations.hpp"
#include "coach/runtime/reminder_reading.hpp"
#include "coach/voice/lesson_books.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

using Answer = Result<Json> (*)(CoachRuntime& coach, const Json& payload);

// The lookup sits inside the returned lambda and runs on each call, so a coach that is created or
// replaced after registration is still found. Answer is a plain function pointer, so a lambda
// passed here can't capture anything.
VoiceControl::Operation of_live_coach(Answer answer) {
    return [answer](const VoiceCall& call) -> Result<Json> {
        auto* coach = call.context.application.managed().find<CoachRuntime>();
        return coach ? answer(*coach, call.payload) : fail("runtime_unavailable");
    };
}

Result<Json> lane_return_state(CoachRuntime& coach, const Json&) {
    return lane_return_timers_payload(coach.services, coach.live);
}

Result<Json> objective_state(CoachRuntime& coach, const Json&) { return objective_timers_snapshot(coach.live); }

// The opening of another match is nobody's business any more.
Result<Json> opening_state(CoachRuntime& coach, const Json&) {
    const std::string game_key = bridge::current_game_id_text(coach.services.bridge);
    // Copies the facts while the temporary lock lives, that is to the end of this statement; the
    // comparison below then works on the copy.
    Json facts = coach.live.lock()->tick.mainline.opening_facts;
    return !game_key.empty() && std::as_const(facts)["nativeGameId"].as_text() == game_key ? std::move(facts) : Json();
}

Result<Json> reminder_timer_state(CoachRuntime& coach, const Json&) {
    const std::string game_key = bridge::current_game_id_text(coach.services.bridge);
    // The temporary lock lasts for the whole return statement, so the capsules can't change while
    // they are turned into JSON.
    return reminder_capsule_json(coach.live.lock()->notices.capsules, game_key, coach.now_ms());
}

// Doesn't use of_live_coach because a missing coach means an empty list here, not a failure.
Result<Json> custom_phase_state(const VoiceCall& call) {
    auto* coach = call.context.application.managed().find<CoachRuntime>();
    return coach ? phase_notices_for_voice(coach->services, coach->live) : Json::array();
}

Result<Json> match_value_display_receipt(const VoiceCall& call) {
    // The operation is registered for any window, so this check is what limits it to the overlay.
    // It comes before the coach is looked up.
    if (!call.is_from_overlay()) return fail("surface_unavailable");
    return of_live_coach([](CoachRuntime& coach, const Json& payload) -> Result<Json> {
        return handle_match_value_display_receipt(coach.services, coach.match_value, payload);
    })(call);
}

Result<Json> enemy_jungler_warmup(const VoiceCall& call) {
    return Json(enemy_jungler_warmup_places(call.context, call.payload["locale"].as_text().value_or("zh-CN")));
}

Result<Json> lesson_books(const VoiceCall& call) {
    auto* coach = call.context.application.managed().find<CoachRuntime>();
    return coach ? read_lesson_books(call, coach->services.backend) : fail("runtime_unavailable");
}

Result<Json> reminder_reading(const VoiceCall& call) {
    auto* coach = call.context.application.managed().find<CoachRuntime>();
    return coach ? read_reminder_sentence(*coach, call) : fail("runtime_unavailable");
}

Result<Json> overlay_tab_hold_state(const VoiceCall& call) {
    // Sign-in is tested first, so the tab gate isn't asked without it; the answer is then a plain
    // false and not an error.
    const bool held =
        settings::is_runtime_authenticated(call.context.settings) && scoreboard_tab_gate(call.context.bridge);
    return Json::object({{"held", held}});
}

}

void add_live_coach_operations(VoiceControl& control) {
    using voice_windows::any, voice_windows::both, voice_windows::overlay;
    control.add("lane_return_state", both, of_live_coach(lane_return_state));
    control.add("objective_state", any, of_live_coach(objective_state));
    control.add("opening_state", any, of_live_coach(opening_state));
    control.add("reminder_timer_state", both, of_live_coach(reminder_timer_state));
    control.add("match_value_display_receipt", any, match_value_display_receipt);
    control.add("overlay_tab_hold_state", overlay, overlay_tab_hold_state);
    control.add("enemy_skill_state", overlay, of_live_coach([](CoachRuntime& coach, const Json&) -> Result<Json> {
                    return enemy_skill_state(coach.services, coach.live);
                }));
    control.add("mainline_narration", overlay, of_live_coach([](CoachRuntime& coach, const Json& payload) {
                    return speak_mainline_narration(coach.services, coach.live, payload);
                }));
    control.add("reminder_books", voice_windows::main, lesson_books);
    control.add("reminders_parse_ask", voice_windows::where_he_talks, reminder_reading);
    control.add("custom_phase_state", voice_windows::main, custom_phase_state);
    control.add("enemy_jungler_warmup", overlay, enemy_jungler_warmup);
    add_question_operations(control);
}

}
