#include "coach/runtime/reminder_phases.hpp"
#include <gmock/gmock.h>
#include "coach/runtime/coach_notices_runtime.hpp"
#include "coach/runtime/phase_notice_voice.hpp"
#include "coach/runtime/running_coach.hpp"
#include "support/net/match_story.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::string_view library = R"({"clientLocale": "en-US", "coachReminderLibraryV4": {
    "schemaVersion": "coach_reminder_library_v4", "revision": 1, "executionEpoch": 0, "appliedDeckIds": ["d1"],
    "legacyFingerprint": "0000000000000000000000000000000000000000000000000000000000000000", "looseRules": [],
    "decks": [{"id": "d1", "name": "Test", "rules": [
        {"id": "r1", "text": "Well played.", "enabled": true, "cooldownSec": 30, "op": "and", "conditions": [
            {"kind": "game_phase", "phase": "EndOfGame", "team": "my", "position": "self", "compare": "gte"}]}]}]}})";

TEST(ReminderPhases, TheEndOfAMatchIsSpokenOf) {
    RunningCoach coach(library);
    const auto enter = [&](std::string_view phase) {
        coach.bridge.inner.lock()->raw_gameflow_phase = phase;
        handle_reminder_phase_change(coach.services, coach.live, phase);
        coach.clock.advance(1s);
    };
    enter("ChampSelect");
    enter("InProgress");
    coach.snapshot = test::story_at(600);
    run_coach_notices_tick(coach.services, coach.live, coach.tick());
    // The same player's sign-in was renewed.
    coach.settings.store_setting_value("authSession", Json::object({{"token", "t2"}})).value();
    enter("EndOfGame");
    enter("EndOfGame");
    const Json notices = phase_notices_for_voice(coach.services, coach.live);
    ASSERT_EQ(notices.size(), 1u);
    EXPECT_EQ(notices[0]["text"], Json("Well played."));
    EXPECT_EQ(notices[0]["locale"], Json("en-US"));
    enter("Lobby");
    EXPECT_TRUE(phase_notices_for_voice(coach.services, coach.live).empty());
}

}
}
