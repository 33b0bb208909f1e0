/*
 * Asks the backend for a strategy that a support may need and passes the answer on for display. A
 * request goes through the strategy gate in the live state, then takes a slot in
 * mainline_requests, then runs as a task whose outcome is reported to both. Preparing a decision
 * uses neither gate nor slot, and its answer is dropped. Where both locks are held at once,
 * mainline_requests is locked before live.
 */
#include "coach/runtime/advice/strategic_tip_request.hpp"
#include "base/core/log.hpp"
#include "coach/runtime/advice/strategic_tip_exchange.hpp"
#include "services/backend/service.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

void take_reply(CoachRuntime& coach, const StrategicRequest& request, Result<StrategicReply> reply) {
    using Outcome = StrategicGate::Outcome;
    // A missing provider_attempted doesn't equal false. So a backend that doesn't say counts as
    // used, and so does a failed request; an explicit false alone gives unasked.
    const bool is_unasked = reply && reply->provider_attempted == false;
    std::stop_token token;
    {
        const auto requests = coach.mainline_requests.lock();
        // When the slot can't be finished for this serial, the reply is dropped whole: the gate
        // hears no outcome, nothing is logged and no tip is shown.
        if (!requests->finish_request_slot(request.handle.serial, request.handle.kind)) return;
        coach.live.lock()->tick.strategies.finish(request.key, is_unasked ? Outcome::unasked : Outcome::used);
        if (reply && reply->tip) {
            requests->set_pending(strategic_tip_kind);
            token = requests->replace_task_token(strategic_tip_kind);
        }
    }
    if (!reply && backend::is_news(reply.error()))
        log::warn(target, "strategic tip request failed",
                  {{"trigger", request.trigger}, {"dedupe_key", request.key}, {"err", reply.error().text()}});
    // Display is left to a job, which starts after both locks are released; display_advice takes
    // them itself.
    if (reply && reply->tip)
        coach.services.jobs.add([&coach, token, tip = *std::move(reply->tip)](const Scope&) {
            // The job may run later than the reply came, so a stop requested on the token
            // meanwhile drops the tip. The captured tip is const here and is copied for the call.
            if (!token.stop_requested()) display_advice(coach, tip);
        });
}

void run_strategic_tip_task(CoachRuntime& coach, const Scope& scope, const StrategicRequest& request) {
    constexpr auto longest = 42s;
    // This failure stands if sending throws before the assignment below, so that settle still has
    // a result to hand on and the slot and the key don't stay open.
    Result<StrategicReply> reply = fail("strategic_request_panic");
    const AtExit settle([&] {
        // After a cancel, or while the scope is stopping, neither the slot nor the gate is touched
        // from here.
        if (!request.handle.cancelled.stop_requested() && !scope.stopping())
            take_reply(coach, request, std::move(reply));
    });
    reply = send_strategic_tip_request(coach, scope.within(longest), request);
    if (!reply && reply.error().cause() == timed_out) reply = fail("strategic_request_timeout");
}

// The pilot's word on this moment; nothing when nothing may be asked now. Once admitted, a key is used.
std::optional<Json> admit(CoachRuntime& coach, const StrategicTrigger& trigger, const std::string& account) {
    const std::uint64_t now = coach.now_ms();
    const auto state = coach.live.lock();
    StrategicGate& gate = state->tick.strategies;
    // Asking the gate and taking the pilot's block happen under one lock. An admitted key is
    // finished here if there is no block, in request_strategic_tip if registration fails, and
    // otherwise in take_reply.
    if (gate.try_admit(trigger.key, now) != StrategicGate::Answer::admitted) return {};
    auto block = account == settings::unbound_account
                     ? std::nullopt
                     : take_support_pilot_block(state->support_pilot, trigger.trigger, trigger.key, now);
    if (!block) gate.finish(trigger.key, StrategicGate::Outcome::used);
    return block;
}

Json pilot_payload(CoachRuntime& coach, const TickView& tick, const StrategicTrigger& trigger,
                   const StrategicTipMemory& memory, Json block, const std::string& account) {
    Json payload = build_strategic_tip_payload(coach.services, tick, trigger, memory);
    block.set("accountKey", account);  // the answer must repeat it
    payload.set("accountKey", account);
    payload.set("supportDecisionPilot", std::move(block));
    payload.set("capabilities", Json::array({"support_decision_pilot_v1"}));
    return payload;
}

}

void request_strategic_tip(CoachRuntime& coach, const TickView& tick, const StrategicTrigger& trigger,
                           const StrategicTipMemory& memory) {
    const std::string account = settings::current_account_key();
    auto block = admit(coach, trigger, account);
    if (!block) return;
    StrategicRequest request{.trigger = trigger.trigger,
                             .key = trigger.key,
                             .payload = pilot_payload(coach, tick, trigger, memory, *std::move(block), account)};
    // The capture reads the finished payload, so it has to come before the request is moved into
    // the task.
    request.capture = capture_strategic_tip_payload(coach.services, request.payload, trigger.trigger);

    const auto handle = coach.mainline_requests.lock()->register_request(
        strategic_tip_kind, {MemoryUpdate::Kind::strategic_tip_settled, trigger.key});
    if (!handle) {
        // Nothing has been sent at this point, so the gate is told withdrawn and not used.
        coach.live.lock()->tick.strategies.finish(trigger.key, StrategicGate::Outcome::withdrawn);
        return;
    }
    request.handle = *handle;
    // The tick and the memory are references and stay out of the task; what it needs of them is in
    // the payload by now.
    coach.services.tasks.start("strategic tip", [&coach, request = std::move(request)](const Scope& scope) {
        run_strategic_tip_task(coach, scope, request);
    });
}

void prepare_strategic_tip(CoachRuntime& coach, const TickView& tick, Json block, const StrategicTipMemory& memory) {
    const std::string account = settings::current_account_key();
    if (account == settings::unbound_account) return;
    const StrategicTrigger trigger =
        new_strategic_trigger("support-pilot-prepare", {.trigger = "level_3_strategy",
                                                        .node_kind = "lane_level_3_strategy",
                                                        .role_policy = "Prepare reviewed principles only",
                                                        .game_time = tick.game_time,
                                                        .time_horizon_sec = 90});
    // The payload is built while the capture is initialised, so the tick and the memory are read
    // before this function returns and not in the task.
    coach.services.tasks.start("strategic tip", [&services = coach.services,
                                                 payload = pilot_payload(coach, tick, trigger, memory, std::move(block),
                                                                         account)](const Scope& scope) {
        // Whatever the backend says to it
        static_cast<void>(services.backend.ask_once(
            scope, {.endpoint = backend::endpoint::prepare_tips, .body = payload, .limit = 3s}));
    });
}

}
