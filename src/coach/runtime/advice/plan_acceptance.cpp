/*
 * Takes a finished plan through staleness checks into the session's memory and out to the pages.
 * Before taking the live lock, accept_plan reads the client afresh and prepares the lesson. Under
 * the lock it compares session and identity with the present ones and changes the answer and the
 * memory together. After the lock it feeds the bridge, checks the session once more and tells the
 * pages.
 */
#include "coach/runtime/advice/plan_acceptance.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "coach/backend/mainline_session.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/context/lcu_cycle.hpp"
#include "coach/context/mainline_phase.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/runtime/advice/plan_key.hpp"
#include "coach/runtime/advice/told_plan.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/runtime_evidence.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

bool is_plan_wanted(const CoachServices& services, const PlanPhase& plan) {
    const GamePhase phase = bridge::current_gameflow_phase(services.bridge);
    return settings::is_runtime_authenticated(services.settings) && is_loading_or_playing(phase) &&
           role_feature_enabled(services.settings, match_role_named(plan.role), mainline_feature_key(plan.phase));
}

// The first matchup that a plan tells of stays.
void keep_matchup(Json& facts, const Json& brief, const PlanPhase& plan, std::string_view game_key) {
    if (!text_of(std::as_const(facts)["matchup"]).empty()) return;
    // An empty earlyPlan is still text, so it wins over lanePlan; the matchup then stays empty and
    // a later plan may fill it.
    for (const char* key : {"earlyPlan", "lanePlan"}) {
        if (!brief[key].is_text()) continue;
        facts.set("matchup", brief[key]);
        facts.set("nativeGameId", game_key);
        facts.set("nativeRole", plan.role);
        return;
    }
}

}

Result<Json> current_client_context(const CoachServices& services, const Scope& scope) {
    Json context = run_lcu_cycle(services.bridge, {}).context;
    // The second cycle runs only in play, and only when the client alone cannot settle the lanes;
    // outside play the context goes back without that authority. A failed fetch ends the call with
    // its error.
    if (has_lane_authority(context) || !is_playing(bridge::current_gameflow_phase(services.bridge))) return context;
    const auto game = TRY(services.live_client.fetch_live_client_snapshot(scope));
    return run_lcu_cycle(services.bridge, read_live_match(game->document)).context;
}

Result<> accept_plan(CoachRuntime& coach, const Scope& scope, const PlanPhase& plan, const PlanReply& reply,
                     const TeachingAsker& asker) {
    const CoachServices& services = coach.services;
    Json answer = *reply.answer;
    const Json context = TRY(current_client_context(services, scope));
    const auto identity = mainline_session_auth(services, context);
    const Json taught = std::as_const(answer)["opening_brief"]["teachingQueue"];
    std::optional<PreparedLesson> lesson;
    // Made before the lock is taken, since it works with the services and the asker; only the
    // finished object is used under the lock.
    if (plan.phase == "opening" && !taught["paragraphs"].items().empty())
        lesson.emplace(services, asker, taught, answer, context);
    Json lesson_for_pages;
    const bool is_wanted = is_plan_wanted(services, plan);
    const std::string game_key = bridge::current_game_id_text(services.bridge);
    PlanTiming timing = reply.timing;
    {
        const auto state = coach.live.lock();
        MainlineMemory& mainline = state->tick.mainline;
        // An identity that could not be established compares unequal as well, so a reply is
        // refused unless the present identity is known.
        if (!is_wanted || !mainline.is_current(plan.session) || identity != mainline.identity)
            return fail("stale_mainline_response");
        // Part of the plan key, hence counted only for a plan that has passed the check.
        ++state->tick.accepted_plans;
        timing.evidence_ready_ms = mainline.evidence_ready_at_ms;
        if (plan.phase == "opening") {
            const Json& brief = std::as_const(answer)["opening_brief"];
            keep_matchup(mainline.opening_facts, brief, plan, game_key);
            mainline.recorded_keystones = brief["payloadMeta"]["mainline_expected_keystones"];
            // The first lesson of a session stays; a later opening answer keeps the teachingQueue
            // it came with.
            if (lesson && !mainline.teaching.delivered_teaching_queue) {
                Json delivered = build_teaching_delivery_queue(services, *state, std::move(*lesson));
                answer.member("opening_brief").set("teachingQueue", delivered);
                mainline.teaching.delivered_teaching_queue = delivered;
                // It takes the place of what was said of the line-ups alone.
                if (!std::exchange(mainline.teaching.pending_opening_brief, {}).is_null())
                    lesson_for_pages = std::move(delivered);
            }
        }
    }
    bridge::ingest_runtime_evidence(services.bridge, answer, "mainline_update");
    // A session that began in between has cleared its predecessor's plan already.
    if (!coach.live.lock()->tick.mainline.is_current(plan.session)) {
        // The ingest above ran without the lock, so it may have put this old plan back after the
        // new session's clearing; it is removed again.
        bridge::clear_cached_coach_plan(services.bridge);
        return fail("stale_mainline_response");
    }
    if (!lesson_for_pages.is_null()) deliver_opening_brief(coach, plan.session, lesson_for_pages);
    refresh_plan_key_context(coach);
    const std::uint64_t now = coach.now_ms();
    tell_opening_brief(services, build_ready_brief(plan, answer, timing, now));
    log::info(target, "mainline display ready",
              {{"generation", plan.session},
               {"evidence_ready_at", timing.evidence_ready_ms},
               {"request_started_at", timing.request_started_ms},
               {"display_ready_at", now},
               {"elapsed_from_ready_ms", ms_since(timing.evidence_ready_ms, now)}});
    return {};
}

}
