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

std::string library_with(std::string_view part, std::string_view instead) {
    std::string document(library);
    return document.replace(document.find(part), part.size(), instead);
}

TEST(CoachNotices, TellWhetherTheEnemyJunglerIsWatched) {
    const auto watches = [](std::string_view document) {
        RunningCoach coach(document);
        run_coach_notices_tick(coach.services, coach.live, coach.tick());
        return coach.live.lock()->tick.watches_enemy_jungler;
    };
    EXPECT_FALSE(watches(library));
    EXPECT_TRUE(watches(library_with(R"("kind": "at_time", "value": 300)",
                                     R"("kind": "enemy_jungler_seen", "area": "any", "withinSeconds": 10)")));
}

// A pack's reminder is silent only where the program speaks itself.
TEST(CoachNotices, APackTellsOfTheOpponentsPurchases) {
    RunningCoach coach(library_with(R"("op": "and", "conditions": [
            {"kind": "at_time", "value": 300, "team": "my", "position": "self", "compare": "gte"}])",
                                    R"("op": "and", "origin": "plaza:a@1", "conditions": [
            {"kind": "item", "itemId": 3157, "team": "enemy", "position": "self", "compare": "gte"}])"));
    coach.snapshot = test::story_at(600);
    run_coach_notices_tick(coach.services, coach.live, coach.tick());
    EXPECT_THAT(coach.news(), testing::Not(testing::Contains(testing::HasSubstr("Ward now."))));
    coach.snapshot.member("allPlayers").item(7).set("items", parsed(R"([{"itemID": 3157, "count": 1}])"));
    run_coach_notices_tick(coach.services, coach.live, coach.tick());
    EXPECT_THAT(coach.news(), testing::Contains(testing::HasSubstr("Ward now.")));
}

}
}
