/*
 * Polls SpentWindows once per simulated second and records when it reports the end of a match.
 * Phases run one after another on the same clock and the same object, so each call continues from
 * the state that the previous one left.
 */
#include "services/overlays/orchestrator/spent_windows.hpp"
#include <gtest/gtest.h>
#include "services/overlays/scripted_desktop.hpp"

namespace tarnivel::overlays {
namespace {

struct SpentWindowsTest : testing::Test {
    // How many seconds it takes until the windows go; nothing within a minute.
    std::optional<int> end_within(std::string_view phase) {
        // The clock moves only between polls, so the first answer belongs to second 0 and a hit
        // leaves the clock at that second.
        for (int second = 0; second < 60; ++second, clock.advance(1s))
            if (spent.end_after_match(game_phase_named(phase))) return second;
        return {};
    }

    ManualClock clock;
    ScriptedDesktop desktop;
    SpentWindows spent{desktop, clock};
};

TEST_F(SpentWindowsTest, GoOnceAfterEachMatch) {
    EXPECT_EQ(end_within("Lobby"), std::nullopt) << "nothing was played";
    // The second round shows that a new match arms the one-time report again.
    for (const char* match : {"first", "second"}) {
        EXPECT_EQ(end_within("InProgress"), std::nullopt) << match;
        EXPECT_EQ(end_within("EndOfGame"), 9) << match;
        EXPECT_EQ(end_within("Lobby"), std::nullopt) << match;
    }
}

TEST_F(SpentWindowsTest, StayWhileSomebodyLooksAtThemOrNeedsThemSoon) {
    end_within("InProgress");
    desktop.windows["overlay-postgame"].visibility = OverlayDesktop::Visibility::visible;
    EXPECT_EQ(end_within("EndOfGame"), std::nullopt);
    desktop.windows["overlay-postgame"].visibility = OverlayDesktop::Visibility::hidden;
    EXPECT_EQ(end_within("ChampSelect"), std::nullopt);
    EXPECT_EQ(end_within("Reconnect"), std::nullopt);
    // Minutes have passed since the match, yet the answer is again 9, so the wait starts anew
    // here.
    EXPECT_EQ(end_within("Lobby"), 9);
}

}
}
