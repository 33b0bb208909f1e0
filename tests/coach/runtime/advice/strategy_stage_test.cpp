/*
 * Drives whole coach ticks through moments of a match and checks when the strategy stage observes,
 * prepares and asks for a tip. play() serves a match with the chosen player as the active one and
 * ticks once. is_prepared() waits for the strategic tip task to end before it looks for a
 * preparation request.
 */
#include "coach/runtime/advice/strategy_stage.hpp"
#include <gtest/gtest.h>
#include "coach/runtime/ticking_coach.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/settings/account_identity.hpp"
#include "support/net/match_story.hpp"
#include "support/patience.hpp"

namespace tarnivel::coach {
namespace {

struct StrategyStage : CoachTickTest {
    const std::string tips = question("/api/coach/strategic-tip"), preparation = tips + "/prepare";

    StrategyStage() {
        sign_in();
        settings::set_current_account_puuid("me");
        bridge.area<bridge::MatchDocuments>().lock()->coach_plan = parsed(R"({"focus": "Protect Jinx"})");
        coach.live.lock()->support_pilot.enabled_until_ms = coach.now_ms() + 900'000;
    }
    ~StrategyStage() override { settings::set_current_account_puuid(""); }

    void play(double game_time, const char* player) {
        Json match = test::story_at(game_time);
        // Both name fields are changed together, so that they don't name two different players.
        for (const char* name : {"riotId", "summonerName"}) match.member("activePlayer").set(name, player);
        http.answer(match_data, match);
        tick();
    }
    bool is_prepared() {
        return test::eventually([&] {
                   const auto running = tasks.running();
                   return std::ranges::find(running, "strategic tip") == running.end();
               }) &&
               http.times_seen(preparation) > 0;
    }
};

TEST_F(StrategyStage, WithoutThePictureOfTheMapNobodyIsAdvised) {
    // Ten ticks, from 150 to 168 seconds, lead to a preparation but to no request for a tip.
    for (double time = 150; time < 170; time += 2) play(time, "Thresh#EUW");
    EXPECT_TRUE(is_prepared());
    EXPECT_EQ(http.times_seen(tips), 0);
    const auto state = coach.live.lock();
    ASSERT_TRUE(state->support_pilot.observation);
    // Without the map, whether an enemy is near is unknown, which is stored as null and not as
    // false.
    EXPECT_TRUE(state->support_pilot.observation->fact["combat"]["nearbyEnemy"].is_null());
    EXPECT_TRUE(state->support_pilot.observation->fact["binding"]["mainlineRevision"].is_text());
    EXPECT_EQ(state->support_pilot.observation->fact["team"]["allyAlive"], Json(5));
}

TEST_F(StrategyStage, IsForSupportsWhileTheBackendOffersIt) {
    play(150, "Tester#EUW");
    EXPECT_FALSE(coach.live.lock()->support_pilot.observation);
    // An end set to the present has already lapsed, so the next tick leaves no observation even
    // for a support.
    coach.live.lock()->support_pilot.enabled_until_ms = coach.now_ms();
    play(152, "Thresh#EUW");
    EXPECT_FALSE(coach.live.lock()->support_pilot.observation);
    EXPECT_FALSE(is_prepared());
}

}
}
