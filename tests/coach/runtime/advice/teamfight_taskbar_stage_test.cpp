#include "coach/runtime/advice/teamfight_taskbar_stage.hpp"
#include <gmock/gmock.h>
#include "coach/context/lcu_cycle.hpp"
#include "coach/runtime/running_coach.hpp"
#include "support/net/match_story.hpp"

namespace tarnivel::coach {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

struct Fighting : RunningCoach {
    std::vector<std::string> at(double time) {
        snapshot = test::story_at(time);
        client_context = run_lcu_cycle(bridge, snapshot).context;
        game_time = time;
        clock.advance(1s);
        run_teamfight_taskbar_stage(services, live, tick());
        return news();
    }
};

TEST(CoachReference, ComesWithEveryTickThatKnowsTheLanes) {
    Fighting coach;
    const auto first = coach.at(34);
    ASSERT_THAT(first, SizeIs(1));
    EXPECT_THAT(first[0], testing::HasSubstr(R"("show":false)"));
    const auto second = coach.at(35);
    ASSERT_THAT(second, SizeIs(1));
    EXPECT_THAT(second[0], testing::StartsWith("coach-reference-update "));
    const Json reference = parsed(second[0].substr(second[0].find(' ')));
    EXPECT_EQ(reference["champion"], Json("Syndra"));
    EXPECT_EQ(reference["gameId"], Json("7"));
    EXPECT_TRUE(reference.contains("ownSkillHud"));

    coach.role = "UNKNOWN";
    EXPECT_THAT(coach.at(36), IsEmpty());
    EXPECT_FALSE(coach.live.lock()->teamfight.last_game_time) << "nothing is known of him any more";
}

}
}
