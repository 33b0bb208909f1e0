/*
 * Decides when a quest plan is requested, asks the backend for it and takes the answer into the
 * quest state. Admission sets the in-flight flag and issues a ticket, the ticket's token can
 * cancel the call, and settling accepts an answer only while the slot still matches that ticket.
 * An admitted request has to be settled even when it failed, because admission refuses everything
 * while the flag is set.
 */
#include "coach/quests/plan_request.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/quests/opening_task_brief.hpp"
#include "coach/quests/quest_plan.hpp"
#include "services/backend/service.hpp"

namespace tarnivel::coach {

std::optional<QuestPlanTicket> admit_quest_plan_request(QuestsState& quests, const std::string& key,
                                                        std::string_view phase, std::uint64_t now_ms) {
    constexpr std::uint64_t between_late_plans_ms = 150'000, between_equal_requests_ms = 15'000;
    if (quests.plan_request_in_flight) return {};
    const Json& plan = quests.current_quest_plan;
    const bool has_plan = is_usable_quest_plan(plan);
    if (has_plan && key == quests.stored_plan_key) return {};

    const bool is_repeated = key == quests.last_requested_plan_key;
    auto asked_within = [&](std::uint64_t period_ms) {
        // A last request time of 0 means that nothing was asked yet, so no waiting period applies.
        return quests.last_plan_request_at_ms != 0 && !has_passed(quests.last_plan_request_at_ms, now_ms, period_ms);
    };
    // The situation changes all the time; the player is given time to carry out a plan.
    const bool has_late_plan = has_plan && phase == post_laning_plan && quest_plan_phase_id(plan) == post_laning_plan;
    // A late plan normally holds off the next request for 150 s, whatever the key. Repeating a
    // failed request skips that wait and is held only by the 15 s check.
    const bool is_retry = quests.last_plan_request_failed && is_repeated;
    if (has_late_plan && !is_retry && asked_within(between_late_plans_ms)) return {};
    if (is_repeated && asked_within(between_equal_requests_ms)) return {};

    quests.plan_request_in_flight = true;
    quests.last_requested_plan_key = key;
    quests.last_plan_request_at_ms = now_ms;
    return issue_quest_plan_ticket(quests.plan_request_generation);
}

Result<Json> request_quest_plan(const CoachServices& services, const Scope& scope, const QuestPlanTicket& ticket,
                                Json context) {
    return services.backend.ask(scope, {.endpoint = backend::endpoint::quest_plan,
                                        .body = std::move(context),
                                        .limit = 20s,
                                        .cancelled = ticket.handle.get_token(),
                                        .tells_language = true});
}

std::optional<Json> settle_quest_plan_request(QuestsState& quests, const QuestPlanTicket& ticket, Result<Json> answer,
                                              std::uint64_t now_ms) {
    QuestPlanTicketSlot& slot = quests.plan_request_generation;
    // An outdated ticket must leave the flag and the failure mark alone, since they may belong to
    // a newer request.
    if (!slot.matches(ticket)) return {};
    slot.current.reset();
    quests.plan_request_in_flight = false;
    quests.last_plan_request_failed = !answer;
    // After a failure the old plan and its key stay, so the same key can be admitted again.
    if (!answer) return Json();

    auto id_of = [](const Json& plan) { return json_first_string(plan, {"planId", "plan_id"}); };
    const std::string_view id = id_of(*answer);
    // This compares with the plan still stored, so it has to run before the answer is moved in. An
    // answer without an id keeps the told keys.
    if (!id.empty() && id != id_of(quests.current_quest_plan)) quests.toasted_progress_keys.clear();
    Json brief = build_quest_opening_brief(*answer, {quests.last_brief_plan_id, quests.last_brief_phase_id}, now_ms);
    if (!brief.is_null()) {
        quests.last_brief_plan_id = id;
        quests.last_brief_phase_id = quest_plan_phase_id(*answer);
    }
    ++slot.applied_count;
    // No other request is admitted while one is in flight, so this is still the key that the
    // answer was requested for.
    quests.stored_plan_key = quests.last_requested_plan_key;
    quests.current_quest_plan = std::move(*answer);
    return brief;
}

}
