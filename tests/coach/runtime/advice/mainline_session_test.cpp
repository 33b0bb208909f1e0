/*
 * Checks the two strings by which a plan is told apart from others. mainline_session_auth joins
 * account, player, game, lanes, role and locale into one JSON text, and gives nothing as soon as a
 * needed part is unknown. mainline_plan_key is built from the live state: the plan's id, the
 * request generation and the count of accepted plans.
 */
#include "coach/backend/mainline_session.hpp"
#include <gtest/gtest.h>
#include "coach/runtime/advice/plan_key.hpp"
#include "coach/runtime/running_coach.hpp"
#include "services/bridge/bridge_inner.hpp"

namespace tarnivel::coach {
namespace {

// The lanes name their champions in three ways: as a string, as an object with championName and as
// the bare number 222. The session text below has them all as strings, so the form doesn't change
// the name.
constexpr const char* official = R"({
    "laneAuthority": "official_in_game", "userRole": "MID",
    "matchContext": {"schemaVersion": "match_context_v1", "match": {"source": "official_in_game"}, "focus": {"role": "MID"}},
    "myLaneAssignments": {"TOP": "Garen", "JUNGLE": "Amumu", "MID": {"championName": "Ahri"}, "ADC": 222, "SUPPORT": "Leona"},
    "enemyLaneAssignments": {"TOP": "Ornn", "JUNGLE": "Vi", "MID": "Zed", "ADC": "Jinx", "SUPPORT": "Thresh"}})";

TEST(MainlineSession, IsNamedAfterAllThatAPlanRestsOn) {
    RunningCoach coach(R"({"clientLocale": "en-US"})");
    coach.settings.store_setting_value("authSession", parsed(R"({"token": "t", "user": {"id": 5}})")).value();
    const Json context = parsed(official);
    EXPECT_FALSE(mainline_session_auth(coach.services, context)) << "nobody knows the player";
    // The guard is a temporary that ends with this statement, so the bridge isn't locked during
    // the calls that follow. The signed-in account alone wasn't enough; this puuid is the part
    // that was lacking.
    coach.bridge.inner.lock()->current_summoner = parsed(R"({"puuid": "p"})");
    EXPECT_EQ(
        mainline_session_auth(coach.services, context),
        R"({"account":{"id":5},)"
        R"("ally":{"ADC":"222","JUNGLE":"Amumu","MID":"Ahri","SUPPORT":"Leona","TOP":"Garen"},)"
        R"("enemy":{"ADC":"Jinx","JUNGLE":"Vi","MID":"Zed","SUPPORT":"Thresh","TOP":"Ornn"},)"
        R"("game":7,"locale":"en-US","openingConfig":"flash-thinking-match-setup-v2","player":"p","role":"MID"})");

    EXPECT_FALSE(mainline_session_auth(coach.services, Json::object())) << "nobody knows the lanes";
    // A game id of 0 counts as no game, although the player and the lanes are still known.
    coach.bridge.inner.lock()->gameflow_session = parsed(R"({"gameData": {"gameId": 0}})");
    EXPECT_FALSE(mainline_session_auth(coach.services, context));
}

TEST(PlanKey, ChangesWithEachPlan) {
    GuardedLiveState live;
    // Without a plan the id part is empty, but the separators and zeros remain.
    EXPECT_EQ(mainline_plan_key(live), ":(0, 0):0");
    {
        // The inner block releases the lock before the key is read again from the same guarded
        // state.
        const auto state = live.lock();
        // Both spellings are present: the text in plan_id is used and trimmed to "p42", and the
        // number in planId is passed over.
        state->quests.current_quest_plan = parsed(R"({"planId": 5, "plan_id": " p42 "})");
        state->quests.plan_request_generation.epoch = 3;
        state->quests.plan_request_generation.applied_count = 7;
        state->tick.accepted_plans = 2;
    }
    EXPECT_EQ(mainline_plan_key(live), "p42:(3, 7):2");
}

}
}
