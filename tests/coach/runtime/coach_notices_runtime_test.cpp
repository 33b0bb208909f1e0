#include "coach/runtime/coach_notices_runtime.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/runtime/running_coach.hpp"
#include "support/net/match_story.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::string_view library = R"({"clientLocale": "en-US", "coachReminderLibraryV4": {
    "schemaVersion": "coach_reminder_library_v4", "revision": 1, "executionEpoch": 0, "appliedDeckIds": ["d1"],
    "legacyFingerprint": "0000000000000000000000000000000000000000000000000000000000000000", "looseRules": [],
    "decks": [{"id": "d1", "name": "Test", "rules": [
        {"id": "r1", "text": "Ward now.", "enabled": true, "cooldownSec": 30, "op": "and", "conditions": [
            {"kind": "at_time", "value": 300, "team": "my", "position": "self", "compare": "gte"}]}]}]}})";

TEST(CoachNotices, ARuleOfTheLibraryIsShownOnceWhenItsTimeComes) {
    RunningCoach coach(library);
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
    const auto watches = [](std::string document) {
        RunningCoach coach(document);
        run_coach_notices_tick(coach.services, coach.live, coach.tick());
        return coach.live.lock()->tick.watches_enemy_jungler;
    };
    std::string document(library);
    EXPECT_FALSE(watches(document));
    constexpr std::string_view timed = R"("kind": "at_time", "value": 300)";
    document.replace(document.find(timed), timed.size(),
                     R"("kind": "enemy_jungler_seen", "area": "any", "withinSeconds": 10)");
    EXPECT_TRUE(watches(document));
}

}
}
