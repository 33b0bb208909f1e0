/*
 * Decides whether a phase of the match needs a plan and gets it from the backend in a background
 * task. The stage passes the session gate, starts the opening's lesson requests, and then either
 * asks for a plan, looks for a turning point or does nothing. Turning points come back through the
 * same payload and start functions. The live state is locked for short stretches and not while the
 * backend is asked, so the session number is compared again before the outcome is recorded.
 */
#include "coach/runtime/advice/mainline_stage.hpp"
#include "base/core/log.hpp"
#include "coach/advice/mainline_payload.hpp"
#include "coach/advice/plan_request.hpp"
#include "coach/context/live_rune_context.hpp"
#include "coach/context/mainline_phase.hpp"
#include "coach/runtime/advice/match_turn.hpp"
#include "coach/runtime/advice/opening_teaching.hpp"
#include "coach/runtime/advice/plan_acceptance.hpp"
#include "coach/runtime/advice/session_gate.hpp"
#include "coach/runtime/advice/told_plan.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

// Of the player and of his opponent: `ally` and `enemy`
Json live_keystones(const TickView& tick) {
    // Both sides are looked up under the player's own role, so the enemy is the one who plays the
    // same role.
    const std::string_view role = match_role_label(tick.role);
    const Json runes = build_live_rune_context(tick.match);
    return Json::object(
        {{"ally", runes["allyRunes"][role]["keystoneId"]}, {"enemy", runes["enemyRunes"][role]["keystoneId"]}});
}

void make_opening_payload(Json& payload, bool is_loading) {
    payload.set("model_type", "chat");
    payload.set("mainline_thinking", "enabled");
    // On the loading screen the fields that describe a running match are taken out, and the
    // trigger phase tells the backend why they are missing.
    if (!is_loading) return;
    Json& context = payload.member("context");
    for (const char* key : {"game_time", "currentState", "teamState", "economyState", "objectiveState", "coachNotes",
                            "coachPlan", "coachSessionProfile"})
        context.erase(key);
    context.set("mainline_trigger_phase", "loading");
}

void tell_pending(CoachRuntime& coach, const PlanPhase& plan, std::string_view status, std::string_view reason = "") {
    Json brief = build_pending_brief(plan, status, coach.now_ms());
    // The field is left out altogether when there is no reason to give.
    if (!reason.empty()) brief.set("unavailableReason", reason);
    tell_opening_brief(coach.services, brief);
}

// Whether there is a plan now. One that the backend won't make isn't a failure.
Result<bool> request_mainline_plan(CoachRuntime& coach, const Scope& scope, const PlanPhase& plan, Json payload) {
    // Made before the request goes out, so accept_plan learns who asked, not who is there when the
    // answer arrives.
    const TeachingAsker asker(coach.services);
    const PlanReply reply = request_plan(coach.services, scope, plan, std::move(payload));
    // Noted before the answer is looked at, so that a waiting time counts for failed replies too.
    // It applies to this phase only, and is dropped if the session has changed.
    if (reply.blocked_until_ms != 0) {
        const auto state = coach.live.lock();
        MainlineMemory& mainline = state->tick.mainline;
        if (mainline.is_current(plan.session))
            mainline.requests.blocked_until_ms.insert_or_assign(std::string(mainline_phase_key(plan.phase)),
                                                                reply.blocked_until_ms);
    }
    if (!reply.answer) return std::unexpected(reply.answer.error());
    if (reply.answer->is_null()) return false;
    // An answer that can't be accepted leaves here as an error, not as false.
    TRY(accept_plan(coach, scope, plan, reply, asker));
    return true;
}

void run_plan_request(CoachRuntime& coach, const Scope& scope, const PlanRequest& request, Json payload) {
    // Stands as the outcome if the request is left by an exception. It is declared before settle,
    // which reads it on the way out.
    Result<bool> has_plan = fail("mainline_request_panic");
    const AtExit settle([&] {
        {
            const auto state = coach.live.lock();
            MainlineMemory& mainline = state->tick.mainline;
            // Ends the whole settling, so a request from an earlier session neither changes the
            // records nor tells anyone.
            if (!mainline.is_current(request.plan.session)) return;
            // has_value() is also true when the result is false: a plan the backend declines
            // counts as a settled request, though it is told as unavailable below.
            settle_plan_request(mainline.requests, request, has_plan.has_value());
        }
        const bool is_lacking = coach.services.backend.lacks(backend::endpoint::mainline);
        if (!has_plan.value_or(false))
            tell_pending(coach, request.plan, "unavailable", is_lacking ? backend::not_offered : "");
    });
    has_plan = request_mainline_plan(coach, scope, request.plan, std::move(payload));
    // Tests whether there is a result at all, not whether it is true, so a declined plan isn't
    // logged as a failure.
    if (has_plan || !backend::is_news(has_plan.error())) return;
    if (request.turn.empty())
        log::warn(target, "mainline update request failed",
                  {{"phase", request.plan.phase}, {"err", has_plan.error().text()}});
    else
        log::warn(target, "turning point mainline update request failed",
                  {{"phase", request.plan.phase}, {"key", request.turn}, {"err", has_plan.error().text()}});
}

}

Json mainline_payload(CoachRuntime& coach, const TickView& tick, std::string_view phase) {
    // The lock lasts for this statement only; the larger context is built after it is released.
    const Json events = build_coach_event_context(coach.live.lock()->advisor);
    return build_strategic_context(coach.services, tick, phase, events);
}

void start_plan_request(CoachRuntime& coach, PlanRequest request, Json payload) {
    // Told before the task starts, so that the task's own message can't come first.
    tell_pending(coach, request.plan, "generating");
    coach.services.tasks.start(
        "match plan", [&coach, request = std::move(request), payload = std::move(payload)](Scope& scope) mutable {
            // The task keeps a reference to coach, which therefore has to outlive it. The payload
            // is moved on, which is why the lambda is mutable.
            run_plan_request(coach, scope, request, std::move(payload));
        });
}

void run_mainline_update_stage(CoachRuntime& coach, const TickView& seen, std::string_view phase) {
    const auto session = mainline_session_gate(coach, seen.client_context, phase, seen.game_time);
    if (!session) return;
    TickView tick = seen;
    // From here on the role the session gate settled on replaces the one in the tick.
    tick.role = session->role;
    const bool is_opening = phase == "opening";
    // Started before the check for the plan endpoint: a backend without plans may still offer
    // lessons.
    if (is_opening) {
        start_opening_request(coach, tick, session->number);
        start_supplement_request(coach, tick, session->number);
    }

    if (coach.services.backend.lacks(backend::endpoint::mainline)) return;
    const Json keystones = is_opening ? live_keystones(tick) : Json();
    // The lock is released at the end of this statement. look_for_turn takes it again itself.
    const PlanStep step = next_plan_step(coach.live.lock()->tick.mainline, phase, keystones, tick.now_ms);
    if (step.kind == PlanStep::Kind::look_for_turn) look_for_turn(coach, tick, phase, session->number);
    // A turning point starts its own request, so the stage asks only for the step that says so.
    if (step.kind != PlanStep::Kind::ask) return;

    log::info(target, "mainline update request queued",
              {{"phase", phase}, {"role", match_role_label(tick.role)}, {"game_time", tick.game_time}});
    Json payload = mainline_payload(coach, tick, phase);
    // A tick without a snapshot is taken as the loading screen.
    if (is_opening) make_opening_payload(payload, tick.snapshot.is_null());
    start_plan_request(
        coach,
        {.plan = {std::string(phase), std::string(match_role_label(session->role)), tick.game_time, session->number},
         .is_forced = step.is_forced},
        std::move(payload));
}

}
