/*
 * Tests when a request for a quest plan is let through and what its answer changes. A test sends
 * keys, phases and times through one QuestsState: ask yields a ticket or nothing, and
 * ask_and_settle gives the ticket back with a plan or an error. The state carries over from call
 * to call, so the order within a test matters.
 */
#include "coach/quests/plan_request.hpp"
#include <gmock/gmock.h>
#include "coach/quests/quest_plan.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t start = 1'000'000;

Json plan(std::string_view phase, std::string_view id = "p1") {
    return parsed(fmt::format(R"({{"schemaVersion": "quest_plan_v1", "planId": "{}", "tasksById": {{"a": {{}}}},
                                   "phaseGroups": [{{"phaseId": "{}"}}]}})",
                              id, phase));
}

struct PlanRequest : testing::Test {
    QuestsState quests;
    std::optional<QuestPlanTicket> ask(std::string_view key, std::uint64_t ms, std::string_view phase = early_plan) {
        return admit_quest_plan_request(quests, std::string(key), phase, start + ms);
    }
    // The return type must be void because ASSERT_TRUE returns early, here before an empty ticket
    // is dereferenced. That ends this helper, not the test that called it.
    void ask_and_settle(std::string_view key, std::uint64_t ms, Result<Json> answer,
                        std::string_view phase = early_plan) {
        const auto ticket = ask(key, ms, phase);
        ASSERT_TRUE(ticket);
        EXPECT_TRUE(settle_quest_plan_request(quests, *ticket, std::move(answer), start));
    }
};

TEST_F(PlanRequest, AFailedOneIsRepeatedAfterAWhile) {
    ask_and_settle("k", 0, fail("backend_unavailable"));
    EXPECT_TRUE(quests.last_plan_request_failed);
    EXPECT_FALSE(ask("k", 14'999));
    EXPECT_TRUE(ask("k", 15'000));
    // The ticket granted just above is still unsettled, so even a new key 45 seconds later gets
    // none.
    EXPECT_FALSE(ask("other", 60'000)) << "one at a time";
}

TEST_F(PlanRequest, AChangeIsAskedAboutAtOnceAndAPlanThatFitsNotAtAll) {
    ask_and_settle("k", 0, plan(early_plan));
    EXPECT_FALSE(ask("k", 10'000'000));
    EXPECT_TRUE(ask("other", 1000));
}

TEST_F(PlanRequest, ALatePlanIsGivenTimeButItsFailedSuccessorIsNot) {
    ask_and_settle("k", 0, plan(post_laning_plan), post_laning_plan);
    EXPECT_FALSE(ask("k2", 149'999, post_laning_plan));
    ask_and_settle("k2", 150'000, fail("backend_unavailable"), post_laning_plan);
    // k3 comes 30 seconds after k2 and still faces the wait of 150 seconds, while k2 itself may
    // retry 15 seconds after its failed request, at 150'000 + 15'000 = 165'000.
    EXPECT_FALSE(ask("k3", 180'000, post_laning_plan)) << "another situation waits as it would have";
    EXPECT_FALSE(ask("k2", 164'999, post_laning_plan));
    EXPECT_TRUE(ask("k2", 165'000, post_laning_plan));
    EXPECT_EQ(*quests.current_quest_plan, plan(post_laning_plan)) << "a failure leaves the plan";
}

TEST_F(PlanRequest, AnAnswerThatNobodyWaitsForIsDropped) {
    const auto ticket = ask("k", 0);
    reset_quest_plan_ticket(quests.plan_request_generation);
    EXPECT_FALSE(settle_quest_plan_request(quests, *ticket, plan(early_plan), start));
    EXPECT_TRUE(quests.current_quest_plan->is_null());
}

TEST_F(PlanRequest, PointsAreToldAnewForAnotherPlan) {
    quests.toasted_progress_keys = {"e"};
    // An empty plan id, like a repeated one, keeps the told keys; p2 clears them.
    for (const auto& [id, told] : {std::pair("p1", 0), std::pair("p1", 1), std::pair("", 1), std::pair("p2", 0)}) {
        // The key has to differ each round, since one whose plan fits would get no ticket.
        ask_and_settle(fmt::format("{}", quests.last_plan_request_at_ms), quests.last_plan_request_at_ms + 1,
                       plan(early_plan, id));
        EXPECT_EQ(quests.toasted_progress_keys.size(), told) << id;
        quests.toasted_progress_keys = {"e"};
    }
}

}
}
