/*
 * Decides which strength window covers a moment of the match and turns the plan's context into a
 * statement about now. The first test fixes how a window's bounds are read. The second builds on
 * that: exactly one window must cover the time and have a known state, or the result names a
 * reason and isn't available.
 */
#include "coach/facts/power_windows.hpp"
#include <gtest/gtest.h>
#include <limits>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(PowerWindows, CoverTimeUpToTheirEnd) {
    struct Case {
        const char* window;
        double time;
        bool covers;
    };
    constexpr double no_number = std::numeric_limits<double>::quiet_NaN();
    // A slot counts in minutes and its end is excluded, so "0-14" covers 839.9 but not 840. Where
    // seconds are given as well, they must agree with the slot: 900 against 14 minutes covers
    // nothing. An endSec of null means an open end, while a missing one makes the window invalid,
    // as does a bound given as text.
    const Case cases[] = {
        {R"({"slot": "0-14"})", 839.9, true},
        {R"({"slot": "0-14"})", 840, false},
        {R"({"slot": " 0_14 "})", 0, true},
        {R"({"slot": "25+"})", 1499, false},
        {R"({"slot": "25+"})", 1e6, true},
        {R"({"slot": "25"})", 1500, false},
        {R"({"slot": "-5-10"})", 60, false},
        {R"({"slot": "14-0"})", 840, false},
        {R"({"startSec": 0, "endSec": 840, "slot": "0-14"})", 600, true},
        {R"({"startSec": 0, "endSec": 900, "slot": "0-14"})", 600, false},
        {R"({"startSec": 0, "endSec": 840, "slot": "0+"})", 600, false},
        {R"({"start_sec": 0, "endSec": null})", 1e6, true},
        {R"({"startSec": 0, "endSec": null, "slot": "0-14"})", 840, false},
        {R"({"startSec": 0})", 60, false},
        {R"({"endSec": 840})", 60, false},
        {R"({"startSec": "0", "endSec": 840})", 60, false},
        {R"({"startSec": 0, "endSec": null})", -1, false},
        {R"({"startSec": 0, "endSec": null})", no_number, false},
    };
    for (const Case& c : cases)
        EXPECT_EQ(window_contains_time(parsed(c.window), c.time), c.covers) << c.window << " " << c.time;
}

TEST(PowerWindows, TheWindowOfThisMomentIsTheCurrentOne) {
    // Slots overlap from minute 10 to 14, and the last has a state nobody knows. The cases below
    // use both.
    const Json context = parsed(R"({"semantics": "game_time_strength_v1", "delta": 9, "note": "kept", "windows": [
        {"slot": "0-14", "state": "ally_slight", "allowsContest": true, "slotIndex": 0},
        {"slot": "10-20", "state": "enemy_strong"}, {"slot": "20+", "state": "who knows"}]})");
    const Json now = current_team_power_window(context, 60);
    EXPECT_EQ(now["available"].as_bool(), true);
    EXPECT_EQ(now["strongNow"].as_bool(), true);
    EXPECT_EQ(now["state"].as_text(), "ally_slight");
    EXPECT_EQ(now["currentWindow"], context["windows"][0]);
    EXPECT_FALSE(now.contains("delta"));  // that of another window
    EXPECT_EQ(now["note"].as_text(), "kept");
    EXPECT_EQ(now["source"].as_text(), "coach_plan.teamPowerContext");
    // 1000 seconds is past minute 14, so just the second window is left.
    EXPECT_EQ(current_team_power_window(context, 1000)["state"].as_text(), "enemy_strong");

    struct Case {
        const char* changes;
        double time;
        const char* reason;
    };
    // 720 is minute 12 and lies in two windows; 1300 lies in the one with the unknown state; 60
    // comes before "5+" begins. An empty list and no list have different reasons. A context that
    // can't be used passes on its own reason if it has one, such as "too old".
    const Case cases[] = {
        {"{}", 720, "team_power_current_window_ambiguous"},
        {"{}", 1300, "team_power_current_window_unavailable"},
        {R"({"windows": [{"slot": "5+"}]})", 60, "team_power_current_window_missing"},
        {R"({"windows": []})", 60, "team_power_windows_empty"},
        {R"({"windows": null})", 60, "team_power_windows_missing"},
        {R"({"referenceOnly": true})", 60, "team_power_context_unavailable"},
        {R"({"dataSource": "duration_bucket_role_win_rate", "reason": "too old"})", 60, "too old"},
        {R"({"raw_wr": {}})", 60, "team_power_context_unavailable"},
    };
    for (const Case& c : cases) {
        const Json none = current_team_power_window(changed(context, c.changes), c.time);
        EXPECT_EQ(none["reason"].as_text(), c.reason);
        EXPECT_EQ(none["available"].as_bool(), false);
    }
    EXPECT_EQ(current_team_power_window({}, 60)["reason"].as_text(), "team_power_context_missing");
}

}
}
