/*
 * Runs the teamfight stages tick by tick and reads the news they publish. Fighting::at() moves the
 * match to a given second and returns the news, from which the tests pick reference and taskbar
 * updates. The fight itself is planted in the live state; the stage then asks the backend for
 * tasks, shows them and later withdraws them. The role profile has its own stage, which stores the
 * answer in that same state.
 */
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
    // The client context is read from the new snapshot, so the snapshot comes first. The clock
    // moves one second per call however far the game time jumps; calls one game second apart keep
    // both in step.
    std::vector<std::string> at(double time) {
        snapshot = test::story_at(time);
        client_context = run_lcu_cycle(bridge, read_live_match(snapshot)).context;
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
    // A message is a name, a space and then JSON, so parsing starts at the space.
    const Json reference = parsed(second[0].substr(second[0].find(' ')));
    EXPECT_EQ(reference["champion"], Json("Syndra"));
    EXPECT_EQ(reference["gameId"], Json("7"));
    EXPECT_TRUE(reference.contains("ownSkillHud"));

    coach.role = "UNKNOWN";
    EXPECT_THAT(coach.at(36), IsEmpty());
    EXPECT_FALSE(coach.live.lock()->teamfight.last_game_time) << "nothing is known of him any more";
}

TEST(FightTasks, AreAskedForAndTakenAwayWithTheFight) {
    Fighting coach;
    const std::string tasks = coach.question("/api/coach/teamfight-taskbar");
    coach.http.answer(tasks, parsed(R"({"schemaVersion": "teamfight_taskbar_v1", "state": "available", "gameId": "7",
                                        "activeTaskIds": ["t"], "tasksById": {"t": {"goalText": "Peel"}}})"));
    // Gives null for a tick that brings no taskbar update.
    const auto taskbar_at = [&](double time) {
        for (const std::string& news : coach.at(time))
            if (news.starts_with("teamfight-taskbar-update ")) return parsed(news.substr(news.find(' ')));
        return Json();
    };
    EXPECT_TRUE(taskbar_at(300).is_null());
    {
        const auto state = coach.live.lock();
        ObjectiveFightTracker& fights = state->fight_taskbar.fights;
        // at() advances the clock by a second before it runs the stage, so the planted time equals
        // that tick's own.
        fights.updated_at_ms = coach.clock.unix_ms_u64() + 1000;  // when the next tick comes
        fights.episode = TeamfightEpisode{.episode_id = "tf_7_1",
                                          .trigger_type = "fight_started",
                                          .area = "dragon",
                                          .observed_at_ms = fights.updated_at_ms,
                                          .game_time_sec = 301,
                                          .local_kill_count = 2};
    }
    const Json shown = taskbar_at(301);
    EXPECT_EQ(shown["episodeId"], Json("tf_7_1"));
    EXPECT_EQ(shown["teamfightFacts"]["gameId"], Json("7"));
    EXPECT_EQ(shown["trigger"]["resourceArea"], Json("dragon"));
    const Json asked = parsed(coach.http.seen().back().body);
    EXPECT_EQ(asked["teamfightContext"]["episodeId"], Json("tf_7_1"));
    EXPECT_EQ(asked["teamfightContext"]["objective"], Json("dragon"));
    EXPECT_TRUE(asked["teamfight_context"]["teamfightFacts"].is_object());

    // Nine more ticks, 302 to 310, make no further request. At 311 the episode was last observed
    // ten seconds ago, and the taskbar is withdrawn.
    for (double time = 302; time < 311; ++time) coach.at(time);
    EXPECT_EQ(coach.http.times_seen(tasks), 1);
    EXPECT_EQ(taskbar_at(311)["unavailable"]["reason"], Json("no_teamfight_window")) << "nobody has seen it since";
}

TEST(TeamfightProfile, IsKeptForTheMatch) {
    Fighting coach;
    const std::string profiles = coach.question("/api/coach/teamfight-profile");
    const Json profile = parsed(R"({"schemaVersion": "teamfight_role_profile_v1", "state": "available"})");
    coach.http.answer(profiles, profile);
    coach.at(100);
    for (int i = 0; i < 2; ++i) {
        run_teamfight_profile_stage(coach.services, coach.live, coach.tick());
        // The answer has to land before the second round, or that round couldn't show that a kept
        // profile prevents another request.
        coach.finish_tasks();
        coach.clock.advance(20s);
    }
    EXPECT_EQ(coach.http.times_seen(profiles), 1);
    EXPECT_EQ(coach.live.lock()->quests.teamfight_role_profile, profile);
    EXPECT_EQ(parsed(coach.http.seen().back().body)["role"], Json("MID"));
}

}
}
