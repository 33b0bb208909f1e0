/*
 * Checks the slots that hold one running request per kind, and the recorder that spaces out
 * retries. A context must be set before a slot can be taken; each later context is compared with
 * the one before, and what no longer fits is stopped through its token and reported as a memory
 * update. A request's key, serial and token then decide whether its answer still counts.
 */
#include "coach/backend/mainline_requests.hpp"
#include <gmock/gmock.h>

namespace tarnivel::coach {
namespace {

TEST(MainlineRequests, CancelWhatNoLongerFits) {
    struct Case {
        const char* name;
        // A plain function pointer is enough because the lambdas capture nothing.
        void (*change)(RequestContext&);
        std::vector<std::string> cancelled;  // of the kinds 0, 1 and 2
        bool replaced;
    };
    // A new source key alone ends nothing while the match is present; once present is false too,
    // kinds 0 and 1 end and the context counts as replaced. A new plan spares kind 0, a change in
    // power ends only kind 2, and a new identity ends all three.
    const Case cases[] = {
        {"nothing", [](RequestContext&) {}, {}, false},
        {"the plan", [](RequestContext& c) { c.plan_key = "x"; }, {"1", "2"}, false},
        {"the sidecar, while the match goes on", [](RequestContext& c) { c.source_key = "x"; }, {}, false},
        {"the sidecar, without a match",
         [](RequestContext& c) {
             c.source_key = "x";
             c.present = false;
         },
         {"0", "1"},
         true},
        {"who is ahead", [](RequestContext& c) { c.power_key = "x"; }, {"2"}, false},
        {"the champion", [](RequestContext& c) { c.identity_key = "x"; }, {"0", "1", "2"}, true},
    };
    for (const Case& c : cases) {
        MainlineRequests requests;
        EXPECT_FALSE(requests.register_request(0, {})) << "without a situation there is nothing to ask";
        RequestContext context{
            .identity_key = "a", .lane_authority_ready = true, .sidecar_ready = true, .present = true};
        requests.update_mainline_request_context(context);
        std::vector<std::stop_token> tokens;
        // Each request carries its kind number as key, so one expected list serves both the
        // settled updates and the stopped tokens.
        for (RequestKind kind : {0, 1, 2})
            tokens.push_back(
                requests.register_request(kind, {MemoryUpdate::Kind::realtime_tip_settled, std::to_string(kind)})
                    ->cancelled);
        // The slot of kind 1 is still taken, so a second request is turned away.
        EXPECT_FALSE(requests.register_request(1, {}));
        // The pending mark becomes a due follow-up only when the identity changes; a new plan ends
        // kind 1 as well but leaves nothing due.
        requests.set_pending(1);

        c.change(context);
        std::vector<std::string> settled, stopped;
        for (const MemoryUpdate& update : requests.update_mainline_request_context(context))
            settled.push_back(update.key);
        for (std::size_t kind = 0; kind < 3; ++kind)
            if (tokens[kind].stop_requested()) stopped.push_back(std::to_string(kind));
        EXPECT_EQ(settled, c.cancelled) << c.name;
        EXPECT_EQ(stopped, c.cancelled) << c.name;
        EXPECT_EQ(requests.take_context_replaced(), c.replaced) << c.name;
        EXPECT_EQ(requests.take_follow_up_due(), context.identity_key == "x") << c.name;
        // Taking the follow-up clears it, so it cannot be acted on twice.
        EXPECT_FALSE(requests.take_follow_up_due());
    }
}

TEST(MainlineRequests, TakeOnlyTheAnswerOfTheLatestRequest) {
    MainlineRequests requests;
    requests.update_mainline_request_context({.sidecar_ready = true, .present = true});
    EXPECT_FALSE(requests.register_request(1, {})) << "nobody knows the lanes for sure";
    // Each update replaces the whole context, so sidecar_ready is false again here. The request
    // that insists on the sidecar fails, while the same kind without that demand succeeds below.
    requests.update_mainline_request_context({.lane_authority_ready = true, .present = true});
    EXPECT_FALSE(requests.register_request(1, {}, true)) << "without the sidecar";
    const auto first = *requests.register_request(1, {.key = "a"});
    // A slot is only released by the key that holds it; a late release for another request must
    // not free it.
    EXPECT_FALSE(requests.release_request_slot(1, "b"));
    EXPECT_TRUE(requests.release_request_slot(1, "a"));
    const auto second = *requests.register_request(1, {.key = "b"});
    EXPECT_FALSE(requests.is_advice_request_current(first));
    EXPECT_TRUE(requests.is_advice_request_current(second));
    // The serial of the first request no longer matches the slot, so its late answer cannot close
    // the second one. Finishing the second does not stop its token.
    EXPECT_FALSE(requests.finish_request_slot(first.serial, 1));
    EXPECT_TRUE(requests.finish_request_slot(second.serial, 1));
    EXPECT_FALSE(second.cancelled.stop_requested());

    // Replacing the token stops the one handed out before, so an older delivery ends when a newer
    // one begins.
    const auto delivery = requests.replace_task_token(1);
    requests.replace_task_token(1);
    EXPECT_TRUE(delivery.stop_requested());
}

TEST(MainlineRequests, ANewPlanAloneCancelsTips) {
    MainlineRequests requests;
    EXPECT_TRUE(requests.update_plan_key("1").empty());
    EXPECT_FALSE(requests.has_live_request_context()) << "it is no situation by itself";
    requests.update_mainline_request_context({.plan_key = "1", .lane_authority_ready = true, .present = true});
    const auto tip = *requests.register_request(realtime_tip_kind, {.key = "a"});
    // Setting the same plan key again changes nothing; only a different key ends the tip.
    EXPECT_TRUE(requests.update_plan_key("1").empty());
    EXPECT_TRUE(requests.is_advice_request_current(tip));
    EXPECT_EQ(requests.update_plan_key("2").size(), 1u);
    EXPECT_FALSE(requests.is_advice_request_current(tip));
    EXPECT_TRUE(requests.has_live_request_context());
}

TEST(RequestRecorder, BacksOffLongerAfterTheThirdFailure) {
    RequestRecorder recorder;
    // All three failures happen at the same time, so the deadline shows the pause itself: 30
    // seconds twice, then 90. The 200 characters of the error are cut to 160.
    for (std::uint64_t pause : {30'000, 30'000, 90'000}) {
        recorder.record_failure(1'000'000, std::string(200, 'x'), "key");
        EXPECT_EQ(recorder.backoff_until_ms, 1'000'000 + pause);
    }
    EXPECT_EQ(recorder.last_error.size(), 160u);
    recorder.clear_failures();
    // Time 1 lies far before the old deadline, so a deadline left behind would still hold requests
    // back. The keys already done survive the clearing.
    EXPECT_FALSE(recorder.backs_off(1));
    EXPECT_TRUE(recorder.done_keys.contains("key"));
}

}
}
