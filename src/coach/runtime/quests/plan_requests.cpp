/*
 * Gets quest plans from the backend without holding up the tick. The tick's side checks whether a
 * request may go out, builds the context and takes a ticket under the live lock; a background task
 * then sends the request and settles the answer against that ticket. The lock is held for short
 * steps and not across the backend call.
 */
#include "coach/runtime/quests/plan_requests.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/jungle/jungle_live_state.hpp"
#include "coach/jungle/jungler_hypothesis.hpp"
#include "coach/quests/plan_context.hpp"
#include "coach/quests/plan_request.hpp"
#include "coach/quests/quest_plan.hpp"
#include "coach/runtime/advice/told_plan.hpp"
#include "coach/runtime/live_state.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/runtime_evidence.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

Json post_laning_signals(const CoachServices& services, GuardedLiveState& live, const TickView& tick,
                         std::string_view phase) {
    // Signals exist just for a jungler after laning; otherwise the context gets a null value here.
    if (tick.role != MatchRole::jungle || phase != post_laning_plan) return {};
    return build_post_laning_signals(current_ostrel_lane_priority(services), quest_jungle_context(live, tick).state,
                                     build_enemy_jungler_hypothesis(bridge::fresh_runtime_evidence(services.bridge)));
}

Json plan_context(const CoachServices& services, GuardedLiveState& live, const TickView& tick, std::string_view phase) {
    const Json signals = post_laning_signals(services, live, tick, phase);
    const Json features = load_runtime_features(services.settings);
    const auto game_id = bridge::current_game_id(services.bridge);
    const bridge::MatchPlan plan = bridge::current_match_plan(services.bridge);
    return build_quest_plan_context({.tick = tick,
                                     .phase = phase,
                                     .coach_plan = plan.coach_plan,
                                     .coach_session_profile = plan.session_profile,
                                     .difficulty = text_of(features["questDifficulty"]),
                                     .runtime_signals = signals,
                                     .game_id = game_id});
}

// The task owns this by value, since it goes on after the tick's own context is gone. The key is
// kept for the log.
struct QuestPlanRequest {
    std::string key;
    QuestPlanTicket ticket;
    Json context;
    PlanSettled settled;
};

// Copies the fields under the lock and logs after releasing it.
void log_unwanted_answer(GuardedLiveState& live, const std::string& request_key) {
    std::string active_key;
    bool was_in_game = false, is_waiting = false;
    {
        const auto state = live.lock();
        active_key = state->quests.last_requested_plan_key;
        was_in_game = state->tick.in_game_session_active;
        is_waiting = state->quests.plan_request_in_flight;
    }
    log::debug(target, "dropping stale quest plan response",
               {{"request_key", request_key},
                {"active_request_key", active_key},
                {"was_in_game", was_in_game},
                {"quest_plan_inflight", is_waiting}});
}

void run_plan_request(const CoachServices& services, GuardedLiveState& live, const Scope& scope,
                      const QuestPlanRequest& request) {
    const QuestPlanTicket& ticket = request.ticket;
    Result<Json> answer = request_quest_plan(services, scope, ticket, request.context);
    // A stopped request ends here: its answer is neither settled nor told, and the callback
    // doesn't run.
    if (ticket.handle.stop_requested() || scope.stopping()) return;
    // Copied first, because the answer is moved into the settling call and the error is still
    // needed for the log.
    const std::optional<Error> error = answer ? std::nullopt : std::optional(answer.error());
    // The temporary lock lasts until the end of this statement, so it covers the whole settling
    // and is free again when log_unwanted_answer takes it.
    const std::optional<Json> brief = settle_quest_plan_request(live.lock()->quests, ticket, std::move(answer),
                                                                services.bridge.clock().unix_ms_u64());
    // No brief means the answer is no longer wanted. A null brief is different: the request is
    // settled and the callback runs, but there is nothing to tell.
    if (!brief) return log_unwanted_answer(live, request.key);
    if (error && backend::is_news(*error)) log::warn(target, "quest plan request failed", {{"err", error->text()}});
    request.settled();
    if (!brief->is_null()) tell_quest_brief(services, *brief);
}

}

QuestJungleContext quest_jungle_context(GuardedLiveState& live, const TickView& tick) {
    constexpr std::uint64_t holds_ms = 12'000;
    std::optional<StatusLightEntry> last;
    {
        const auto state = live.lock();
        const auto& light = state->shown.last_light;
        // The entry is copied so that it can be evaluated without the lock. A light taken exactly
        // 12,000 ms ago still counts, one of 12,001 ms doesn't.
        if (light && ms_since(light->taken_at_ms, tick.now_ms) <= holds_ms) last = light;
    }
    if (!last) return {};
    const JungleStatusMoment moment{tick.game_time, tick.now_ms};
    Json status = evaluate_jungle_status(last->bubble(), moment);
    Json state = build_jungle_live_state(last->bubble(), status, Json(), moment);
    return {std::move(state), std::move(status)};
}

void request_plan_if_due(const CoachServices& services, GuardedLiveState& live, const TickView& tick,
                         std::string_view phase, const PlanSettled& settled) {
    // An early way out before the costly context is built. This lock ends with the condition, so
    // plan_context can lock again; admission is decided later under a fresh lock, as the state may
    // have changed by then.
    if (live.lock()->quests.plan_request_in_flight || services.backend.lacks(backend::endpoint::quest_plan)) return;
    Json context = plan_context(services, live, tick, phase);
    if (!allows_quest_plan(context)) return;
    // Taken before the post-laning mode is carried over, so that step has no influence on the key.
    const std::string key = quest_request_key(context);
    std::optional<QuestPlanTicket> ticket;
    {
        const auto state = live.lock();
        carry_over_post_laning_mode(context, state->quests.current_quest_plan);
        ticket = admit_quest_plan_request(state->quests, key, phase, tick.now_ms);
    }
    if (!ticket) return;
    QuestPlanRequest request{key, std::move(*ticket), std::move(context), settled};
    // The services are copied but the live state is captured by reference, so it must outlive the
    // task.
    services.tasks.start("quest plan", [services, &live, request = std::move(request)](const Scope& scope) {
        run_plan_request(services, live, scope, request);
    });
}

}
