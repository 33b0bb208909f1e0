/*
 * Checks that what was told about the lane opponent's skills can be asked for while it is at most
 * three seconds old and belongs to the current match.
 */
#include "coach/runtime/enemy_skills_runtime.hpp"
#include <gtest/gtest.h>
#include "coach/runtime/running_coach.hpp"
#include "services/bridge/bridge_inner.hpp"

namespace tarnivel::coach {
namespace {

TEST(EnemySkills, AreAnsweredWhileTheyAreFreshAndOfThisMatch) {
    RunningCoach coach;
    coach.snapshot.set("activePlayer", parsed(R"({"riotId": "Me#1"})"));
    coach.snapshot.set("allPlayers", parsed(R"([
        {"riotId": "Me#1", "team": "ORDER", "championName": "Lux", "position": "MIDDLE"},
        {"riotId": "You#1", "team": "CHAOS", "championName": "Ahri", "position": "MIDDLE", "level": 6}])"));
    const auto opponent = [&] { return enemy_skill_state(coach.services, coach.live)["championKey"]; };
    EXPECT_TRUE(opponent().is_null());
    tell_enemy_skills(coach.services, coach.live, coach.tick());
    coach.clock.advance(3s);
    EXPECT_EQ(opponent(), Json("ahri"));
    // Three seconds exactly still count; 3.001 do not.
    coach.clock.advance(1ms);
    EXPECT_TRUE(opponent().is_null());

    coach.game_time = 601;
    coach.snapshot.member("gameData").set("gameTime", 601);
    tell_enemy_skills(coach.services, coach.live, coach.tick());
    EXPECT_EQ(opponent(), Json("ahri"));
    // The clock hasn't moved since the last telling, so it is the new game id that withdraws the
    // answer.
    coach.bridge.inner.lock()->gameflow_session = parsed(R"({"gameData": {"gameId": 8}})");
    EXPECT_TRUE(opponent().is_null());
}

}
}
