/*
 * Runs the notices tick of a coach whose settings hold one stored reminder rule, and reads from
 * the news which lines the player got. A test sets the snapshot, the role or the rule, runs a tick
 * and then takes the news, so that a line can be tied to the tick that caused it. What a tick has
 * seen carries over to the next, which is why two of the tests run one before the awaited
 * condition is there.
 */
#include "coach/runtime/coach_notices_runtime.hpp"
#include <gmock/gmock.h>
#include "coach/jungle/jungle_call.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/runtime/running_coach.hpp"
#include "support/net/match_story.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

// The coach of a player with this one rule
struct OneReminder : RunningCoach {
    explicit OneReminder(std::string_view changes = "{}", std::string_view more_settings = "{}")
        : RunningCoach(reminder_settings(stored_rule("r1", changes), more_settings).to_text()) {}
};

TEST(CoachNotices, ARuleOfTheLibraryIsShownOnceWhenItsTimeComes) {
    OneReminder coach;
    coach.application.managed().manage(std::make_shared<ReminderRuntime>());
    std::vector<std::string> shown;
    // One tick before the rule's time, one at it and one after: a second line at 301 would mean
    // that the rule fires again while it still holds.
    for (double time : {299.0, 300.0, 301.0}) {
        coach.snapshot = test::story_at(time);
        coach.game_time = time;
        run_coach_notices_tick(coach.services, coach.live, coach.tick());
        for (const std::string& line : coach.news())
            if (line.starts_with("live-guidance-update ")) shown.push_back(fmt::format("{} {}", time, line));
        coach.clock.advance(1s);
    }
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_THAT(shown[0], testing::AllOf(testing::StartsWith("300 "), testing::HasSubstr("Ward now.")));
}

TEST(CoachNotices, TellWhetherTheEnemyJunglerIsWatched) {
    const auto watches = [](std::string_view changes) {
        OneReminder coach(changes);
        run_coach_notices_tick(coach.services, coach.live, coach.tick());
        return coach.live.lock()->tick.watches_enemy_jungler;
    };
    EXPECT_FALSE(watches("{}"));
    EXPECT_TRUE(watches(R"({"conditions": [{"kind": "enemy_jungler_seen", "area": "any", "withinSeconds": 10,
        "team": "my", "position": "self", "compare": "gte"}]})"));
}

// Also after a moment in which the player's role wasn't known.
TEST(CoachNotices, TellEachCallToTheJungler) {
    // Without a cooldown, silence after a repeated call must come from the call being the same
    // one, not from a pause between reminders.
    OneReminder coach(R"({"cooldownSec": 0, "conditions": [{"kind": "jungle_call", "call": "gank", "lane": "any",
        "objective": "any", "team": "my", "position": "self", "compare": "gte"}]})");
    coach.snapshot = test::story_at(600);
    auto judge = [&](std::string_view role, std::string_view lane) {
        coach.role = role;
        const Json status =
            Json::object({{"statusBubble", Json::object({{"copyId", fmt::format("gank_window_go.{}", lane)},
                                                         {"stateKey", fmt::format("gank_{}", lane)},
                                                         {"evidence", Json::object()}})}});
        const TickView tick = coach.tick();
        // The return value isn't needed: the call is kept in the live state that is passed in,
        // where the notices tick finds it. The lock is a temporary and is released at the end of
        // this statement, before that tick runs.
        static_cast<void>(evaluate_jungle_call(
            coach.live.lock()->jungle.call,
            {.game_id = 7, .role = match_role_named(role), .game_time = tick.game_time, .now_ms = tick.now_ms},
            status));
        coach.clock.advance(1s);
        run_coach_notices_tick(coach.services, coach.live, coach.tick());
        return coach.news();
    };
    const auto is_told = testing::Contains(testing::HasSubstr("Ward now."));
    coach.role = "JUNGLE";
    run_coach_notices_tick(coach.services, coach.live, coach.tick());  // the first sight of the rule
    EXPECT_THAT(judge("JUNGLE", "top"), is_told);
    EXPECT_THAT(judge("JUNGLE", "top"), testing::Not(is_told));
    // A call judged while the role is unknown tells nothing, and it must not keep the mid call
    // from being told eleven seconds later.
    EXPECT_THAT(judge("UNKNOWN", "top"), testing::Not(is_told));
    coach.clock.advance(10s);
    EXPECT_THAT(judge("JUNGLE", "mid"), is_told);
}

// A pack's reminder is silent only where the program speaks itself.
TEST(CoachNotices, APackTellsOfTheOpponentsPurchasesIfTheProgramDoesNot) {
    for (const bool program_tells : {true, false}) {
        OneReminder coach(R"({"origin": "plaza:a@1", "conditions": [
            {"kind": "item", "itemId": 3157, "team": "enemy", "position": "self", "compare": "gte"}]})",
                          program_tells ? "{}" : R"({"disabledSystemReminders": ["opponents"]})");
        const auto is_told = [&] {
            run_coach_notices_tick(coach.services, coach.live, coach.tick());
            return std::ranges::any_of(coach.news(), [](const auto& line) { return line.contains("Ward now."); });
        };
        coach.snapshot = test::story_at(600);
        // The first tick sees the opponents without the item, so the next one meets a purchase.
        EXPECT_FALSE(is_told());
        coach.snapshot.member("allPlayers").item(7).set("items", parsed(R"([{"itemID": 3157, "count": 1}])"));
        EXPECT_EQ(is_told(), !program_tells);
    }
}

}
}
