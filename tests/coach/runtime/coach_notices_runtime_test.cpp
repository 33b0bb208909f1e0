#include "coach/runtime/coach_notices_runtime.hpp"
#include <gmock/gmock.h>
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
        EXPECT_FALSE(is_told());
        coach.snapshot.member("allPlayers").item(7).set("items", parsed(R"([{"itemID": 3157, "count": 1}])"));
        EXPECT_EQ(is_told(), !program_tells);
    }
}

}
}
