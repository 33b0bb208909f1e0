/*
 * Follows a strategic tip request from the gate that admits it to the guidance shown or the event
 * that reports it discarded. The fixture sets up a signed-in support with an enabled pilot, a
 * fresh observation and a gate with five used strategies. ask() starts the request, and
 * is_settled() waits until its task no longer runs. given_back() then probes the gate to see
 * whether the key, the place among the match's strategies, or both were returned.
 */
#include "coach/runtime/advice/strategic_tip_request.hpp"
#include <gmock/gmock.h>
#include <algorithm>
#include "coach/runtime/ticking_coach.hpp"
#include "services/settings/account_identity.hpp"
#include "support/patience.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const StrategicTrigger objective =
    new_strategic_trigger("SUPPORT:dragon:300", {.trigger = "objective_strategy", .game_time = 260});

// A support who may be advised now, in a match that has one strategy left
struct StrategicTipRequest : CoachTickTest {
    const std::string tips = question("/api/coach/strategic-tip");

    StrategicTipRequest() {
        sign_in();
        settings::set_current_account_puuid("me");
        coach.mainline_requests.lock()->update_mainline_request_context(
            {.lane_authority_ready = true, .present = true});
        begin_anew();
    }
    // The account id is set through a free function and outlives the fixture, so it is cleared
    // here lest the next test inherit it.
    ~StrategicTipRequest() override { settings::set_current_account_puuid(""); }

    // Resets the gate and the pilot but not the sign-in, the account or the request context; a
    // case that changes those leaves them changed for the next.
    void begin_anew() {
        clock.advance(600s);
        const std::uint64_t now = coach.now_ms();
        const auto state = coach.live.lock();
        state->tick.strategies = {};
        for (std::uint64_t number = 0; number < 5; ++number) {
            const std::string key = std::to_string(number);
            // The five lie 90 seconds apart: "0" is 450,000 ms old and "4" is 90,000 ms old.
            // Finished as used, they keep their places, which leaves one for the request under
            // test.
            state->tick.strategies.try_admit(key, now - (5 - number) * 90'000);
            state->tick.strategies.finish(key, StrategicGate::Outcome::used);
        }
        // The fingerprint has to match the one in answer(), since a decision that carries another
        // is discarded.
        state->support_pilot = {
            .enabled_until_ms = now + 60'000,
            .observation =
                SupportPilotObservation{
                    .window_key = "7001", .game_time = 260, .fact = parsed(R"({"combat": {"nearbyEnemy": false}})")},
            .observed_at_ms = now,
            .dependency_fingerprint = "f1"};
    }
    void ask() {
        const Json snapshot, client_context;
        request_strategic_tip(
            coach, {read_live_match(snapshot), client_context, MatchRole::support, 260, coach.now_ms(), "7001"},
            objective, {});
    }
    // What the backend answers to this request, if it does as it should
    static Json answer(const char* decision_changes = "{}") {
        Json tip = parsed(R"({"text": "Ward the dragon first.", "providerAttempted": true})");
        tip.set("supportDecisionPilot", changed(parsed(R"({"recordId": "r1", "accountKey": "riot:me", "gameId": "7001",
                    "windowId": "strategic:SUPPORT:dragon:300", "dependencyFingerprint": "f1",
                    "expiresAtGameTime": 265})"),
                                                decision_changes));
        return tip;
    }
    bool is_settled() {
        return test::eventually([&] {
            const auto running = tasks.running();
            return std::ranges::find(running, "strategic tip") == running.end();
        });
    }
    // Of what the request took: "key" when it may come again, "place" when the match has one strategy left still
    std::vector<std::string> given_back() {
        // Both probes work on copies, because a successful try_admit would itself take the key or
        // the place.
        const StrategicGate gate = coach.live.lock()->tick.strategies;
        const std::uint64_t later = coach.now_ms() + 90'000;
        std::vector<std::string> things;
        const auto again = StrategicGate(gate).try_admit(objective.key, later);
        // This would mean that the request still holds the gate, so call given_back() after it has
        // settled.
        EXPECT_NE(again, StrategicGate::Answer::busy);
        if (again == StrategicGate::Answer::admitted) things.emplace_back("key");
        if (StrategicGate(gate).try_admit("new", later) == StrategicGate::Answer::admitted)
            things.emplace_back("place");
        return things;
    }
};

TEST_F(StrategicTipRequest, IsShownAndTellsWhoAsks) {
    http.answer(tips, answer());
    ask();
    ASSERT_TRUE(test::eventually([&] { return !told_of("LIVE_GUIDANCE_UPDATE", "").empty(); }));
    EXPECT_THAT(told_of("LIVE_GUIDANCE_UPDATE", "/primaryTip"), ElementsAre(Json("Ward the dragon first.")));
    EXPECT_EQ(told_of("LIVE_GUIDANCE_UPDATE", "/supportDecisionPilot/deliveredAtGameTime"), std::vector<Json>{260.0});
    const Json asked = parsed(http.seen().front().body);
    EXPECT_EQ(asked["accountKey"], Json("riot:me"));
    EXPECT_EQ(asked["supportDecisionPilot"]["windowId"], Json(objective.key));
    EXPECT_EQ(asked["capabilities"], parsed(R"(["support_decision_pilot_v1"])"));
    EXPECT_EQ(asked["trigger"], Json("objective_strategy"));
    EXPECT_TRUE(asked.contains("locale"));
    EXPECT_THAT(given_back(), IsEmpty());
}

TEST_F(StrategicTipRequest, EachEndGivesBackWhatWasNotUsed) {
    struct Case {
        const char* name;
        std::function<void()> prepare;
        int requests;
        std::vector<std::string> given_back;
    };
    const auto answered = [&](const char* changes, int status = 200) {
        // changes and status are copied because they are parameters of a call that has ended by
        // the time prepare runs; references to them would dangle.
        return [&, changes, status] { http.answer(tips, changed(answer(), changes), status); };
    };
    // The cases rely on their order: "signed out" lasts until the next case signs in again, and
    // that case's empty account id lasts until the one after restores "me". A tip suppressed with
    // providerAttempted false returns its place but not its key; when the match isn't known, both
    // come back. An empty list means the strategy is spent, even where no request went out.
    const Case cases[] = {
        {"nobody answers", [&] { http.fail(tips, http_failure::connect); }, 1, {}},
        {"an error", answered("{}", 503), 1, {}},
        {"nothing to show", answered(R"({"text": ""})"), 1, {}},
        {"suppressed after some work", answered(R"({"shouldDisplay": false})"), 1, {}},
        {"suppressed at once", answered(R"({"shouldDisplay": false, "providerAttempted": false})"), 1, {"place"}},
        {"signed out", [&] { settings.store_setting_value("authSession", Json()).value(); }, 0, {"place"}},
        {"no account",
         [&] {
             sign_in();
             settings::set_current_account_puuid("");
         },
         0,
         {}},
        {"an enemy is near",
         [&] {
             settings::set_current_account_puuid("me");
             coach.live.lock()->support_pilot.hold_until_ms = coach.now_ms() + 1;
         },
         0,
         {}},
        {"the match isn't known",
         [&] { coach.mainline_requests.lock()->clear_request_context(); },
         0,
         {"key", "place"}},
    };
    for (const Case& c : cases) {
        begin_anew();
        c.prepare();
        const int before = http.times_seen(tips);
        ask();
        ASSERT_TRUE(is_settled()) << c.name;
        EXPECT_EQ(http.times_seen(tips) - before, c.requests) << c.name;
        EXPECT_EQ(given_back(), c.given_back) << c.name;
    }
    EXPECT_THAT(told_of("LIVE_GUIDANCE_UPDATE", ""), IsEmpty());
}

TEST_F(StrategicTipRequest, ThatTheMatchOutrunsIsCancelled) {
    http.hold(tips);
    ask();
    ASSERT_TRUE(http.wait_for(tips));
    // The request has reached the backend by now, so the cancellation hits it in flight. The
    // updates it returns are handed to the tick by the loop below.
    const auto settled = coach.mainline_requests.lock()->cancel_request_tasks();
    for (const MemoryUpdate& update : settled) coach.live.lock()->tick.apply(update);
    ASSERT_TRUE(is_settled());
    EXPECT_THAT(given_back(), IsEmpty()) << "the backend had it already";
}

TEST_F(StrategicTipRequest, ADecisionThatNoLongerFitsIsDiscarded) {
    // The pilot state holds "f1", so an answer made for "old" no longer applies.
    http.answer(tips, answer(R"({"dependencyFingerprint": "old"})"));
    http.answer(tips + "/events", Json::object());
    ask();
    ASSERT_TRUE(http.wait_for(tips + "/events"));
    // The event is posted after the tip request, so it is the last one seen.
    const Json event = parsed(http.seen().back().body);
    EXPECT_EQ(event["event"], Json("discarded"));
    EXPECT_EQ(event["recordId"], Json("r1"));
    EXPECT_THAT(told_of("LIVE_GUIDANCE_UPDATE", ""), IsEmpty());
}

}
}
