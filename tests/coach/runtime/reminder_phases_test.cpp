/*
 * Leads one coach through champion select, a match, its end and the lobby, and checks what there
 * is to say after it. Each step sets the phase on the bridge, passes it to
 * handle_reminder_phase_change and lets a second go by, and phase_notices_for_voice then gives the
 * notices.
 */
#include "coach/runtime/reminder_phases.hpp"
#include <gmock/gmock.h>
#include "coach/runtime/coach_notices_runtime.hpp"
#include "coach/runtime/phase_notice_voice.hpp"
#include "coach/runtime/running_coach.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "support/net/match_story.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

TEST(ReminderPhases, TheEndOfAMatchIsSpokenOf) {
    const Json rule = stored_rule("r1", R"({"text": "Well played.", "conditions": [
        {"kind": "game_phase", "phase": "EndOfGame", "team": "my", "position": "self", "compare": "gte"}]})");
    RunningCoach coach(reminder_settings(rule).to_text());
    const auto enter = [&](std::string_view phase) {
        coach.bridge.inner.lock()->raw_gameflow_phase = phase;
        handle_reminder_phase_change(coach.services, coach.live, game_phase_named(phase));
        coach.clock.advance(1s);
    };
    enter("ChampSelect");
    enter("InProgress");
    coach.snapshot = test::story_at(600);
    // One tick during the match, ten minutes in, lets the coach see the game before the phase
    // changes.
    run_coach_notices_tick(coach.services, coach.live, coach.tick());
    // The same player's sign-in was renewed.
    coach.settings.store_setting_value("authSession", Json::object({{"token", "t2"}})).value();
    enter("EndOfGame");
    // Reporting the same phase again must not add a second notice.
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
