/*
 * Drives a BuildPlanSession through a match with times in seconds that the tests choose. observe
 * shows it the match, take_request hands out a request if one is due, and apply_response or
 * apply_failure must then bring back that same request. The tests read the outcome from the
 * status, the purchase context and the news. Answers are built from the Ask itself, because a plan
 * counts only with the revisions that were asked for.
 */
#include "services/draft/build_plan/plan_session.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::draft {
namespace {

// The items are JSON text that is put in as it stands. game_time is the match's own clock and is
// separate from the time passed to observe, so a test can move one without the other.
Json match(double gold, double game_time = 600, const char* items = "[1056]", int level = 9) {
    return parsed(
        fmt::format(R"({{"matchId":"7001","role":"MID","gameVersion":"16.15.1","gameTime":{:.1f},"locale":"en-US",
        "currentGold":{:.1f},"player":{{"championId":103,"items":{},"level":{}}},"allies":[],"enemies":[]}})",
                    game_time, gold, items, level));
}

// The Black Cleaver costs 1300 more.
Json plan_for(const BuildPlanSession::Ask& ask, const char* more = "") {
    // Copies the three revisions of the request, without which the session would refuse the plan.
    // More members go in just before the closing brace, so they must begin with a comma; a key
    // that is already there is meant to be replaced by the later one.
    return parsed(fmt::format(R"({{"schemaVersion":"build_plan_v1","requestRevision":{},"inventoryRevision":{},
        "lockRevision":{},"matchId":"7001","championId":103,"role":"MID","status":"ready","basis":"adaptive_plan",
        "target":{{"itemId":3071,"name":"Black Cleaver","remainingCost":1300}},"decision":{{"recheckAfterSeconds":3}},
        "purchasePlan":{{"schemaVersion":"build_purchase_plan_v1","priceBasis":"catalog_standard","advisoryOnly":true,
                         "shopVerified":false,"targetItemId":3071,"status":"ready","targetCompleted":true}}{}}})",
                              ask.request.revision, ask.request.inventory, ask.request.lock, more));
}

struct PlannedMatch : testing::Test {
    void plan(double now) {
        // Request and answer share one instant, so the plan's age counts from now.
        const auto ask = session.take_request(now);
        ASSERT_TRUE(ask);
        session.apply_response(ask->request, ask->body, plan_for(*ask), now);
    }
    std::string status() const { return std::string(session.status()); }
    BuildPlanSession session;
};

TEST_F(PlannedMatch, GoldThatReachesTheItemAsksAgainAndIsSeen) {
    session.observe(match(1200), "k", 0);
    EXPECT_EQ(status(), "waiting");
    plan(0);
    EXPECT_EQ(status(), "ready");
    EXPECT_FALSE(session.auto_gold_observation(0)->affordable);
    // The plan asks to be looked over after 3 seconds, and only 2 have passed.
    EXPECT_FALSE(session.take_request(2)) << "neither the match nor time calls for it";
    EXPECT_EQ(session.purchase_context(0)["canComplete"], false);

    // The gold goes from 1200 to the 1300 that the item still costs, which makes a request due
    // after 1 second, ahead of the recheck.
    session.observe(match(1300, 601), "k", 1);
    const auto ask = session.take_request(1);
    ASSERT_TRUE(ask);
    EXPECT_TRUE(session.is_refreshing());
    // Until the answer is in, there is no word on whether the gold suffices.
    EXPECT_FALSE(session.auto_gold_observation(1));
    session.apply_response(ask->request, ask->body, plan_for(*ask), 1.3);
    EXPECT_TRUE(session.auto_gold_observation(1.3)->affordable);
    const Json context = session.purchase_context(1.3);
    EXPECT_EQ(context["target"]["name"], "Black Cleaver");

    // The reminder to buy it rests on the same plan while a level makes the service look it over, for five seconds.
    session.observe(match(1300, 602, "[1056]", 10), "k", 2);
    // This request stays unanswered on purpose. It went out at 2, so the old plan still carries
    // the reminder at 6 and no longer at 7.
    ASSERT_TRUE(session.take_request(2));
    session.observe(match(1300, 606, "[1056]", 10), "k", 6);
    EXPECT_EQ(session.purchase_context(6)["binding"], context["binding"]);
    EXPECT_EQ(session.purchase_context(6)["canComplete"], true);
    EXPECT_EQ(session.purchase_context(7), Json());
}

TEST_F(PlannedMatch, ALevelKeepsThePlanAndAnItemDropsIt) {
    session.observe(match(100), "k", 0);
    plan(0);
    session.observe(match(100, 601, "[1056]", 10), "k", 1);
    EXPECT_EQ(status(), "ready");
    EXPECT_TRUE(session.is_refreshing());
    // Buying an item changes the inventory that the plan was made for, so the plan goes at once,
    // before a new answer has come.
    session.observe(match(100, 602, "[1056,1001]", 10), "k", 2);
    EXPECT_EQ(status(), "waiting");
}

TEST_F(PlannedMatch, AnotherMatchBeginsAnew) {
    session.observe(match(100), "k", 0);
    plan(0);
    // Clears the news of the first match, so that what is taken below can only come from the
    // second.
    session.take_news();
    // Match ID and key are the same as before; only the game time, which falls from 600 to 30,
    // tells that another match has begun.
    const auto between = session.observe(match(100, 30), "k", 1);
    ASSERT_TRUE(between) << "time went back";
    EXPECT_EQ((*between)["reason"], "session_changed");
    EXPECT_EQ((*session.take_news())["reason"], "plan_pending");
    session.bind_to("other");
    EXPECT_EQ(status(), "hidden");
}

TEST_F(PlannedMatch, AnAnswerCountsOnlyForWhatWasAsked) {
    session.observe(match(100), "k", 0);
    const auto ask = session.take_request(0).value();
    session.observe(match(100, 601, "[]"), "k", 1);
    session.apply_response(ask.request, ask.body, plan_for(ask), 1);
    EXPECT_EQ(status(), "waiting") << "to another inventory";

    struct Case {
        const char* spoils;
        const char* status;
    };
    // An unknown status, another game version, an unknown basis and an old request revision spoil
    // the plan. The last case shows that naming the version does no harm if it is the match's own.
    const Case cases[] = {{R"(,"status":"soon")", "unavailable"},
                          {R"(,"gameVersion":"16.14.1")", "unavailable"},
                          {R"(,"basis":"guess")", "unavailable"},
                          {R"(,"requestRevision":1)", "unavailable"},
                          {R"(,"gameVersion":"16.15.1")", "ready"}};
    double now = 2;
    for (const Case& c : cases) {
        session.observe(match(100, 600 + now), "k", now);
        const auto next = session.take_request(now);
        ASSERT_TRUE(next) << c.spoils;
        session.apply_response(next->request, next->body, plan_for(*next, c.spoils), now);
        EXPECT_EQ(status(), c.status) << c.spoils;
        // Longer than the 30 seconds that are the longest pause after a failure, so that the next
        // request is due.
        now += 40;
    }
}

TEST_F(PlannedMatch, FailuresArePacedAndSomeEndIt) {
    double now = 0;
    // The match is seen every second; says when the next request goes out.
    const auto next_request = [&](double until) {
        // Returning from inside the loop skips the increment, so now stays at the second of the
        // request. After a failure at 0, the seconds 0 and 1 bring nothing and the request goes
        // out at 2.
        for (; now <= until; ++now) {
            session.observe(match(100, 600 + now), "k", now);
            if (auto ask = session.take_request(now)) return ask;
        }
        return std::optional<BuildPlanSession::Ask>();
    };
    auto ask = next_request(0);
    // The pause grows with every failure in a row and stays at 30 seconds.
    for (const double pause : {2, 5, 10, 20, 30, 30}) {
        const double failed_at = now;
        session.apply_failure(ask->request, "backend_unavailable", now);
        ask = next_request(now + 100);
        ASSERT_TRUE(ask);
        EXPECT_EQ(now, failed_at + pause);
    }
    session.apply_failure(ask->request, "auth_required", now);
    // A hundred seconds are well beyond the longest pause, so this is an end and not a delay.
    EXPECT_FALSE(next_request(now + 100));

    // Whatever happens in the match, nobody is planning for it.
    session.observe(match(100, 900 + now, "[1056,1001]", 10), "k", now);
    EXPECT_EQ((*session.take_news())["reason"], "auth_required");
    // Losing sight of the match must not replace the reason that ended the planning.
    session.lose_sight("live_data_missing", false);
    session.observe(match(100, 901 + now, "[1056,1001]", 10), "k", now + 1);
    EXPECT_EQ(session.payload()["reason"], "auth_required");
    EXPECT_EQ(status(), "unavailable");
    EXPECT_TRUE(session.has_surface());
}

TEST_F(PlannedMatch, NothingLiesOverTheGameWhereNobodyPlans) {
    session.observe(match(100), "k", 0);
    EXPECT_TRUE(session.has_surface());
    session.apply_failure(session.take_request(0)->request, "not_offered", 0);
    EXPECT_FALSE(session.has_surface());
}

TEST_F(PlannedMatch, TellsOnlyNews) {
    session.observe(match(100), "k", 0);
    const auto first = session.take_news();
    ASSERT_TRUE(first);
    EXPECT_FALSE(session.take_news());
    // The reason goes out under a shorter code, and the sequence rises by one with it.
    session.lose_sight("game_version_unknown", true);
    const auto next = session.take_news();
    EXPECT_EQ((*next)["reasonCode"], "version_unknown");
    EXPECT_EQ((*next)["sequence"], (*first)["sequence"].as_i64().value() + 1);
}

TEST_F(PlannedMatch, TheSameAnswerIsNoNews) {
    // The second request is answered like the first, so only the first round has news, although a
    // whole request lies between them.
    for (const double now : {0.0, 4.0}) {
        session.observe(match(100), "k", now);
        const auto ask = session.take_request(now);
        ASSERT_TRUE(ask);
        Json answer = plan_for(*ask);
        answer.set("status", "unavailable");
        session.apply_response(ask->request, ask->body, answer, now);
        EXPECT_EQ(session.take_news().has_value(), now == 0.0);
    }
}

}
}
