#include "coach/runtime/tip_requests.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "coach/advice/realtime_tip.hpp"
#include "coach/context/quest_state.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/guidance/live_guidance.hpp"
#include "coach/quests/bound_task_context.hpp"
#include "coach/runtime/advice_display.hpp"
#include "coach/runtime/request_upkeep.hpp"
#include "services/backend/service.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};
constexpr std::uint64_t between_requests_ms = 60'000;
constexpr auto request_limit = 7s;

struct TipRequest {
    std::string trigger, key;
    Json payload;
};

Json tip_payload_for(const CoachServices& services, const TickView& tick, std::string_view trigger, Json decision,
                     const Json& quest_state) {
    const Json* plan = first_member(quest_state, {"planId", "plan_id"});
    Json tasks = Json::array();
    for (std::string& id : quest_task_ids(quest_state)) tasks.push(std::move(id));
    return Json::object({
        {"role", match_role_label(tick.role)},
        {"trigger", trigger},
        {"game_time", tick.game_time},
        {"reminderDecision", std::move(decision)},
        {"enable_ai", true},
        {"responseDetail", "overlay_minimal"},
        {"context", Json::object({{"betaCoachFeatures", load_runtime_features(services.settings)}})},
        {"reminderScope", Json::object({{"game", tick.game_key}, {"plan", plan ? *plan : Json()}})},
        {"activeTaskIds", std::move(tasks)},
    });
}

// The request ends with the task, and when it is cancelled because the match has moved on.
Result<Json> ask_backend(const CoachServices& services, const Scope& scope, const RequestHandle& handle,
                         const TipRequest& request) {
    auto tip =
        request_realtime_tip(services, scope.within(request_limit), request.payload, request.trigger, handle.cancelled);
    if (!tip && tip.error().cause() == timed_out) return fail("realtime_tip_request_timeout");
    return tip;
}

void take_answer(CoachRuntime& coach, const RequestHandle& handle, const TipRequest& request,
                 const Result<Json>& answer) {
    const bool has_tip = answer && !answer->is_null();
    std::stop_token token;
    {
        const auto requests = coach.mainline_requests.lock();
        if (!requests->finish_request_slot(handle.serial, handle.kind)) return;
        if (has_tip) token = requests->replace_task_token(realtime_tip_kind);
        const auto state = coach.live.lock();
        state->tick.tips.in_flight = false;
        if (answer)
            state->tick.tips.clear_failures();
        else
            state->tick.tips.record_failure(coach.now_ms(), answer.error().text(), request.key);
    }
    if (!answer && backend::is_news(answer.error()))
        log::warn(target, "realtime tip request failed",
                  {{"trigger", request.trigger}, {"dedupe_key", request.key}, {"err", answer.error().text()}});
    if (!has_tip) return;
    coach.services.jobs.add([&coach, tip = *answer, trigger = request.trigger, token](const Scope&) {
        if (!token.stop_requested()) show_realtime_tip(coach, tip, trigger);
    });
}

void run_realtime_tip_request(CoachRuntime& coach, const Scope& scope, const RequestHandle& handle,
                              const TipRequest& request) {
    Result<Json> answer = fail("realtime_tip_request_panic");
    const AtExit settle([&] {
        if (!handle.cancelled.stop_requested() && !scope.stopping()) take_answer(coach, handle, request, answer);
    });
    answer = ask_backend(coach.services, scope, handle, request);
}

// The reminder that the backend is to be asked about now; nothing when there is none, or one too soon.
std::optional<TipRequest> next_request(CoachRuntime& coach, const TickView& tick) {
    const auto state = coach.live.lock();
    RequestRecorder& tips = state->tick.tips;
    const Json& decision = pending_reminder_decision(state->short_reminder);
    std::string key(json_first_string(decision, {"reminderId"}));
    const bool is_too_soon =
        tips.last_request_ms != 0 && !has_passed(tips.last_request_ms, tick.now_ms, between_requests_ms);
    if (key.empty() || is_too_soon || tips.done_keys.contains(key)) return {};

    TipRequest request{.trigger = decision["kind"].as_text() == "resource_preparation" ? "resource_preparation_reminder"
                                                                                       : "supply_planning_reminder",
                       .key = std::move(key),
                       .payload = {}};
    // While another request runs, this reminder waits for its turn.
    if (tips.in_flight) return request;
    request.payload = tip_payload_for(coach.services, tick, request.trigger, decision, state->quests.last_quest_state);
    tips.done_keys.insert(request.key);
    state->short_reminder.served.insert(request.key);
    tips.in_flight = true;
    tips.last_request_ms = tick.now_ms;
    return request;
}

}

bool select_live_trigger(CoachRuntime& coach, const TickView& tick) {
    auto request = next_request(coach, tick);
    if (!request) return false;
    if (request->payload.is_null()) return true;

    const MemoryUpdate settle{MemoryUpdate::Kind::realtime_tip_settled, request->key};
    const auto handle = coach.mainline_requests.lock()->register_request(realtime_tip_kind, settle);
    if (!handle) {
        apply_coach_memory_updates(coach, {settle});
        return true;
    }
    coach.services.tasks.start("realtime tip", [&coach, handle = *handle, request = std::move(*request)](Scope& scope) {
        run_realtime_tip_request(coach, scope, handle, request);
    });
    return true;
}

void run_short_reminder_stage(CoachRuntime& coach, const TickView& tick) {
    std::string id;
    std::optional<std::pair<std::string, std::uint64_t>> shown;
    bool is_withdrawn, has_changed;
    {
        const auto state = coach.live.lock();
        ShortReminderState& reminder = state->short_reminder;
        id = short_reminder_id(reminder);
        shown = short_reminder_receipt(reminder);
        const Json facts = short_reminder_task_facts(reminder);
        const Json& quests = state->quests.last_quest_state;
        is_withdrawn = run_short_reminders(reminder, tick, json_first_string(quests, {"planId", "plan_id"}),
                                           quest_bound_task_context(quests, BoundTo::active_task));
        has_changed = short_reminder_task_facts(reminder) != facts;
    }
    if (has_changed && !id.empty()) {
        const auto settled = coach.mainline_requests.lock()->release_request_slot(realtime_tip_kind, id);
        if (settled) apply_coach_memory_updates(coach, {*settled});
    }
    if (is_withdrawn && shown)
        coach.services.jobs.add([services = coach.services, shown = *shown](const Scope&) {
            withdraw_text(services, shown.first, shown.second);
        });
}

}
