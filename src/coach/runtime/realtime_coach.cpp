/*
 * Sets up the coach for the life of the program and lets other code empty its live state. The
 * reminder objects are registered first, then the coach, built from services that must already be
 * managed, and last the two parts of it that are looked up by type. The start comes after that, so
 * a running coach finds them registered.
 */
#include "coach/runtime/realtime_coach.hpp"
#include "coach/context/user_role.hpp"
#include "coach/reminder_review/match_review.hpp"
#include "coach/reminders/authoring/reminder_voice.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/runtime/coach_runtime.hpp"
#include "coach/runtime/reminder_rules_change.hpp"
#include "coach/runtime/request_upkeep.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::coach {

void start_realtime_coach(const bridge::ServiceContext& context) {
    auto& managed = context.application.managed();
    // There is no coach yet at this point, so the callback looks it up at each call and does
    // nothing when there is none.
    managed.manage(std::make_shared<ReminderRuntime>(
        [&managed](const Json& rules) {
            if (auto* coach = managed.find<CoachRuntime>()) change_reminder_rules(coach->services, coach->live, rules);
        },
        [context](ReviewRequest request) { start_reminder_review(context, std::move(request)); }));
    managed.manage(std::make_shared<ReminderTalk>());
    auto coach =
        std::make_shared<CoachRuntime>(context, managed.get<sidecar::SidecarManager>(),
                                       managed.get<live_client::LiveClientPoll>(), managed.get<backend::Service>());
    if (!managed.manage(coach)) return;
    // This pointer and the next share ownership of the whole coach, so holding either part keeps
    // the coach alive.
    managed.manage(std::shared_ptr<GuardedLiveState>(coach, &coach->live));
    managed.manage(std::shared_ptr<LineSource>(coach, &coach->line_source));
    coach->start();
}

void reset_live_state(const bridge::ServiceContext& context, std::string_view reason) {
    auto* coach = context.application.managed().find<CoachRuntime>();
    if (!coach) return;
    std::optional<double> game_time;
    {
        // display_status_reason locks the live state itself, so this lock must end before that
        // call.
        const auto state = coach->live.lock();
        state->questions = {};
        state->jungle.participation = {};
        state->abort_pending_request_tasks();
        game_time = observed_game_time_of(state->short_reminder);
    }
    const std::string_view role =
        resolve_user_role(bridge::build_lcu_update_payload(context.bridge), context.bridge).value_or("");
    display_status_reason(*coach, reason, role, game_time);
}

}
