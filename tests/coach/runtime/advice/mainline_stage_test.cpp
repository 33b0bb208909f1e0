/*
 * Plays a match tick by tick against a scripted HTTP server and checks when the plan is asked for,
 * kept or dropped. play_until feeds the match data, ticks the coach and waits for its request to
 * end; asked then reads the request bodies back, and told_of what the pages were told. Game time,
 * recorded requests and live state last through a test, so tests with several cases reset the live
 * state and count requests from a starting number.
 */
#include "coach/runtime/advice/mainline_stage.hpp"
#include <gmock/gmock.h>
#include "coach/runtime/ticking_coach.hpp"
#include "services/bridge/match_documents.hpp"
#include "support/net/match_story.hpp"
#include "support/patience.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

struct MatchPlan : CoachTickTest {
    const std::string plans = question("/api/coach/mainline");

    // The session of a plan needs both an account and a player, so the sign-in alone wouldn't do.
    MatchPlan() {
        sign_in();
        bridge.inner.lock()->current_summoner = parsed(R"({"puuid": "me"})");
    }

    // The match goes on until then, and each request to its end. The own team is ahead by so much.
    void play_until(double end, double lead = 0) {
        // Time moves in steps of 2 and the end is excluded: from 100, play_until(102) is a single
        // tick. A later call goes on where the last one stopped.
        constexpr double creep = 20, step = 2;
        for (; game_time < end; game_time += step) {
            Json match = test::story_at(game_time);
            for (Json& player : match.member("allPlayers").items()) {
                // A positive lead favours ORDER and a negative one the other team. With 0 the
                // other team counts as stronger, which is harmless as its share is 0 too.
                const bool is_stronger = (std::as_const(player)["team"] == Json("ORDER")) == (lead > 0);
                player.set("level", 9);
                // The lead is expressed in creeps and split among five players: 5600 / 20 / 5
                // gives 56 for each player of the stronger team and 0 for the others.
                player.set("scores", Json::object({{"creepScore", is_stronger ? std::abs(lead) / creep / 5 : 0.0}}));
            }
            http.answer(match_data, match);
            tick();
            // Without this wait the next tick could run before the answer is taken in, and the
            // number of requests would depend on timing. A failed ASSERT leaves just this helper,
            // not the calling test.
            ASSERT_TRUE(test::eventually([&] { return !coach.live.lock()->tick.mainline.requests.in_flight; }));
        }
    }
    std::vector<Json> asked(const char* pointer) const {
        std::vector<Json> values;
        // Reads the whole history of the server, including earlier cases of the same test. An
        // empty pointer yields the full body, which serves for counting.
        for (const HttpRequest& request : http.seen())
            if (request.url.ends_with("/api/coach/mainline"))
                values.push_back(parsed(request.body).at_pointer(pointer));
        return values;
    }

    double game_time = 0;
};

TEST_F(MatchPlan, IsAskedForAgainUntilThereIsOne) {
    http.fail(plans, http_failure::connect);
    game_time = 30;
    play_until(60);
    // Fifteen ticks lead to one failed request, so a failure isn't repeated on the very next tick.
    EXPECT_THAT(told_of("OPENING_BRIEF_UPDATE", "/openingBriefStatus"),
                ElementsAre(Json("generating"), Json("unavailable")));
    http.answer(plans, parsed(R"({"opening_brief": {"title": "Farm to six", "lanePlan": "Poke"}})"));
    play_until(120);
    EXPECT_THAT(told_of("OPENING_BRIEF_UPDATE", "/openingBriefStatus"),
                ElementsAre(Json("generating"), Json("unavailable"), Json("generating"), Json("ready")));
    EXPECT_EQ(told_of("OPENING_BRIEF_UPDATE", "/generationMode").back(), Json("ai_generated"));
    // The matchup is taken from lanePlan of the answer, and the game id is kept as text.
    EXPECT_EQ(coach.live.lock()->tick.mainline.opening_facts,
              parsed(R"({"matchup": "Poke", "nativeGameId": "7001", "nativeRole": "MID"})"));
    EXPECT_THAT(asked("/userRole"), ElementsAre(Json("MID"), Json("MID")));
    EXPECT_THAT(asked("/model_type"), ElementsAre(Json("chat"), Json("chat")));
    EXPECT_THAT(asked("/myHero"), ElementsAre(Json("Ahri"), Json("Ahri")));
    EXPECT_THAT(asked("/enemyHero"), ElementsAre(Json("Syndra"), Json("Syndra")));
}

TEST_F(MatchPlan, StaysForPagesThatComeLaterUntilThereIsAnother) {
    http.answer(plans, parsed(R"({"opening_brief": {"title": "Farm to six"}})"));
    game_time = 820;
    play_until(830);
    // The next plan is asked for after 830 and fails. The status turns to "unavailable", but the
    // stored brief must still be the first one.
    http.fail(plans, http_failure::connect);
    play_until(850);
    ASSERT_TRUE(test::eventually(
        [&] { return told_of("OPENING_BRIEF_UPDATE", "/openingBriefStatus").back() == Json("unavailable"); }));
    const auto kept = [&] { return bridge.area<bridge::MatchDocuments>().copy().opening_brief; };
    EXPECT_EQ(kept()["openingBrief"]["title"], Json("Farm to six"));

    http.answer(plans, parsed(R"({"opening_brief": {"title": "Group"}})"));
    play_until(900);
    EXPECT_EQ(kept()["openingBrief"]["title"], Json("Group"));
}

TEST_F(MatchPlan, LeavesTheTasksThatCameBeforeIt) {
    const auto planned = [&] { return Json(coach.live.lock()->quests.current_quest_plan["planId"]); };
    // Set before the first tick, so this quest plan is older than the session's identity.
    coach.live.lock()->quests.current_quest_plan = parsed(R"({"planId": "p1"})");
    game_time = 100;
    play_until(102);
    // Makes sure that the tick did set an identity; otherwise the surviving p1 would prove
    // nothing. A first identity leaves the tasks, while the change to another player further down
    // clears them.
    EXPECT_FALSE(coach.live.lock()->tick.mainline.identity.empty());
    EXPECT_EQ(planned(), Json("p1"));
    bridge.inner.lock()->current_summoner = parsed(R"({"puuid": "somebody else"})");
    play_until(104);
    EXPECT_EQ(planned(), Json());
}

TEST_F(MatchPlan, WhatTheBackendRefusesIsNotAskedForAgain) {
    struct Case {
        int status;
        const char* answer;
        std::vector<Json> phases;
    };
    // A 401 or a brief disabled by the admin ends the opening after one request, and a 503 lets it
    // be asked for three times. In each case the mid phase still gets its own request.
    const Case cases[] = {
        {401, "{}", {"opening", "mid"}},
        {200, R"({"opening_brief_available": false, "opening_brief_status": "disabled_by_admin"})", {"opening", "mid"}},
        {503, "{}", {"opening", "opening", "opening", "mid"}},
    };
    for (const Case& c : cases) {
        *coach.live.lock() = CoachLiveState();
        const std::size_t before = asked("").size();
        http.answer(plans, parsed(c.answer), c.status);
        game_time = 760;
        play_until(850);
        std::vector<Json> phases = asked("/context/mainline_trigger_phase");
        // Cuts off the requests of the cases before, which the server still remembers.
        phases.erase(phases.begin(), phases.begin() + static_cast<std::ptrdiff_t>(before));
        EXPECT_EQ(phases, c.phases) << c.status;
    }
}

TEST_F(MatchPlan, ThatComesTooLateIsDropped) {
    http.hold(plans);
    http.answer(match_data, test::story_at(100));
    // Ticks directly because play_until would wait for the held request to end.
    tick();
    ASSERT_TRUE(http.wait_for(plans));
    {
        // The session and the game id change under one lock, so no reader sees one match's session
        // with the other's id.
        const auto inner = bridge.inner.lock();
        inner->gameflow_session = parsed(R"({"gameData": {"gameId": 7002, "queue": {"id": 420}}})");
        inner->gameflow_game_id = 7002;
    }
    http.answer(plans, parsed(R"({"opening_brief": {"title": "Old"}, "coachPlan": {"focus": "old"}})"));
    // The dropped answer is awaited through its log entry; checking at once could pass before the
    // answer had arrived.
    ASSERT_TRUE(test::eventually([&] { return log.count("stale_mainline_response") > 0; }));
    EXPECT_TRUE(bridge.area<bridge::MatchDocuments>().lock()->coach_plan->is_null());
    for (const Json& is_ready : told_of("OPENING_BRIEF_UPDATE", "/ready")) EXPECT_EQ(is_ready, Json(false));
}

TEST_F(MatchPlan, IsMadeAnewWhenTheMatchTurns) {
    struct Case {
        const char *focus, *direction;
    };
    // The plan's focus decides how the same fall behind is named: after "snowball" it contradicts
    // a strong plan, after "敌方强势" (the enemy is strong) it is a swing of the economy.
    for (const Case& c : {Case{"snowball", "strong_plan_now_behind"}, Case{"敌方强势", "economy_swing_to_behind"}}) {
        *coach.live.lock() = CoachLiveState();
        const std::size_t before = asked("").size();
        http.answer(plans, Json::object({{"opening_brief", Json::object({{"title", "t"}})},
                                         {"coachPlan", Json::object({{"focus", c.focus}})}}));
        game_time = 880;
        play_until(900);
        // A lead of 5600 for a single tick, then an even match again: such a spike must not lead
        // to a new plan.
        play_until(902, 5600);
        play_until(1000);
        EXPECT_EQ(asked("").size(), before + 1);
        // Ten ticks at -1200, which is 12 creeps for each enemy, are too few. The same deficit
        // held on towards 1200 brings exactly one more request.
        play_until(1020, -1200);
        EXPECT_EQ(asked("").size(), before + 1) << "a turn has to hold";
        play_until(1200, -1200);
        ASSERT_EQ(asked("").size(), before + 2) << c.focus;
        EXPECT_EQ(asked("/context/mainline_trigger_phase").back(), Json("mid_turning_point"));
        EXPECT_EQ(asked("/context/turningPoint/deviationDirection").back(), Json(c.direction));
    }
}

}
}
