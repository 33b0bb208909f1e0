/*
 * Tests the match value panel in two layers. Panel calls the update and the receipt functions
 * directly, with its own clock and game time, on one MatchValueRuntimeState that both change. The
 * order matters there: show gives a notice its number, and a receipt has to name that number
 * before the notice counts as shown. ShownMatch puts the same state behind a whole RunningCoach,
 * to check when the display runs at all, when its state is cleared and when the scoreboard key
 * counts.
 */
#include "coach/runtime/match_value_panel.hpp"
#include <gmock/gmock.h>
#include "coach/context/lane_assignment.hpp"
#include "coach/runtime/match_value_display_runtime.hpp"
#include "coach/runtime/running_coach.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/game_window.hpp"
#include "services/overlays/content/overlay_state.hpp"

namespace tarnivel::coach {
namespace {

// The panel of one match, tick by tick
struct Panel {
    MatchValueRuntimeState state{.game_id = 7};
    Json snapshot, context;
    double game_time = 600;
    std::uint64_t now = 1'000'000;

    // Samples are appended, so the one pushed last is the newest; its age is counted back from the
    // panel's present time.
    void sample(std::uint64_t age_ms = 0, bool usable = true) {
        state.display.history.push_back({usable, 0.61, game_time, now - age_ms});
    }
    // The state belongs to game 7, so another id plays the part of a new match.
    Json show(std::int64_t game_id = 7) {
        return update_match_value_panel(
            state, {read_match_with_lanes(snapshot, context), context, MatchRole::mid, game_time, now, "7"},
            {.game_id = game_id});
    }
    PanelReceipt report(std::string_view text, bool scoreboard_is_open = true) {
        return take_match_value_receipt(state, parsed(text), scoreboard_is_open, now);
    }
};

// The change is given apart from the text, which says +12 in any case. A line that shows another
// number must therefore have taken it from delta.
MatchValueSummary baron(std::int32_t delta) { return {"拿下大龙，拿下 2 个人头　局势 +12", 590, 0.5, 0.62, delta}; }

TEST(MatchValuePanel, StandsBesideTheEconomyOverlay) {
    struct Case {
        Bounds main, economy;
        double scale, x, y;
    };
    // The panel goes to the left of the economy overlay when it can: 250 - 208 = 42. With the
    // overlay at 100 there is no room, so it goes 8 past the right edge: 100 + 300 + 8 = 408. The
    // third case gives the first one's answer after the window's origin is taken off and the scale
    // divided out: (600 - 100) / 2 = 250. In the fourth, x is held to 1920 - 200 and y to 1080 -
    // 88. A tiny window with scale 0 still gives 0, 0.
    const Case cases[] = {
        {{0, 0, 1920, 1080}, {250, 40, 300, 60}, 1, 42, 40},
        {{0, 0, 1920, 1080}, {100, 40, 300, 60}, 1, 408, 40},
        {{100, 100, 3840, 2160}, {600, 180, 600, 120}, 2, 42, 40},
        {{0, 0, 1920, 1080}, {215, 1070, 1900, 60}, 1, 1720, 992},
        {{500, 500, 100, 50}, {0, 0, 10, 10}, 0, 0, 0},
    };
    for (const Case& c : cases)
        EXPECT_EQ(match_value_anchor(c.main, c.scale, c.economy), Json::object({{"x", c.x}, {"y", c.y}}))
            << c.economy.x;
}

TEST(MatchValuePanel, TheChancesHoldForTenSeconds) {
    Panel panel;
    EXPECT_TRUE(panel.show()["p"].is_null());
    // Exactly 10,000 ms old still counts; one millisecond more and the chances are gone.
    panel.sample(10'000);
    EXPECT_EQ(panel.show()["p"], 0.61);
    panel.now += 1;
    EXPECT_TRUE(panel.show()["p"].is_null());
    panel.sample(0, false);
    EXPECT_TRUE(panel.show()["p"].is_null()) << "the newest one counts";
}

TEST(MatchValuePanel, ANoticeKeepsItsNumberWhileItStaysTheSame) {
    Panel panel;
    panel.sample();
    panel.state.display.summary = baron(12);
    EXPECT_EQ(panel.show()["notice"]["id"], 1);
    EXPECT_EQ(panel.show()["notice"]["id"], 1);
    // Any change of the summary takes the next number, and so does its disappearance: 12 gives 1,
    // 13 gives 2, and the empty summary moves the counter to 3.
    panel.state.display.summary = baron(13);
    EXPECT_EQ(panel.show()["notice"]["id"], 2);
    panel.state.display.summary.reset();
    EXPECT_TRUE(panel.show()["notice"].is_null());
    EXPECT_EQ(panel.state.notice_seq, 3u);
    // The counter starts over with another game id.
    EXPECT_TRUE(panel.show(8)["notice"].is_null());
    EXPECT_EQ(panel.state.notice_seq, 0u) << "another match";
}

TEST(MatchValuePanel, AShownNoticeStaysInWordsAndHoldsBackTheNext) {
    Panel panel;
    panel.sample();
    panel.state.display.summary = baron(12);
    panel.show();
    // A receipt for a number that isn't the current one is refused. A check leaves the notice in
    // place, so it can still be reported as shown; that report takes it, and a second one fails.
    EXPECT_FALSE(panel.report(R"({"action": "notice_check", "id": 2})").accepted);
    EXPECT_TRUE(panel.report(R"({"action": "notice_check", "id": 1})").accepted);
    const PanelReceipt shown = panel.report(R"({"action": "notice_shown", "id": 1})");
    EXPECT_TRUE(shown.accepted);
    EXPECT_EQ(shown.record["schemaVersion"], "match_state_display_notice_v1");
    EXPECT_EQ(shown.record["notice"]["beforeP"], 0.5);
    EXPECT_FALSE(panel.report(R"({"action": "notice_shown", "id": 1})").accepted) << "it was taken";
    // The line that remains is the text up to its first comma, followed by the change.
    EXPECT_EQ(panel.show()["recent"], "拿下大龙 +12");

    panel.state.display.summary = baron(-3);
    panel.now += 14'999;
    // The first sample is now older than ten seconds. A fresh one makes sure that the wait, and
    // not stale chances, holds back the notice.
    panel.sample();
    EXPECT_TRUE(panel.show()["notice"].is_null());
    // The next notice has to wait 15,000 ms from the receipt; at 14,999 it was still held.
    panel.now += 1;
    EXPECT_EQ(panel.show()["notice"]["id"], 2);
    // The line stays for 90 seconds of game time after the notice was shown, the last one
    // included: 690 still has it, 690.5 doesn't.
    panel.game_time += 90;
    EXPECT_EQ(panel.show()["recent"], "拿下大龙 +12");
    panel.game_time += 0.5;
    EXPECT_TRUE(panel.show()["recent"].is_null());
}

TEST(MatchValuePanel, TheSignOfAChangeIsAlwaysWritten) {
    for (const auto& [delta, line] : {std::pair(-12, "拿下大龙 -12"), {5, "拿下大龙 +5"}, {0, "拿下大龙 +0"}}) {
        Panel panel;
        // Set directly, as if a receipt had just been taken, so that no notice has to be numbered
        // and reported first.
        panel.state.display.shown = baron(delta);
        panel.state.shown.game_time = panel.game_time;
        EXPECT_EQ(panel.show()["recent"], line);
    }
}

TEST(MatchValuePanel, AHeldScoreboardCountsOnce) {
    Panel panel;
    EXPECT_FALSE(panel.report(R"({"action": "tab_shown"})").accepted) << "without fresh chances";
    panel.sample();
    EXPECT_FALSE(panel.report(R"({"action": "tab_shown"})", false).accepted);
    EXPECT_EQ(panel.report(R"({"action": "tab_shown"})").record["tabHoldCount"], 1);
    // While the latch is set, a repeated report is accepted but brings no record, so one long hold
    // isn't counted twice.
    const PanelReceipt again = panel.report(R"({"action": "tab_shown"})");
    EXPECT_TRUE(again.accepted);
    EXPECT_TRUE(again.record.is_null());
    // Clearing the latch is what lets the next report count as a new hold.
    panel.state.tab_latch = false;
    EXPECT_EQ(panel.report(R"({"action": "tab_shown"})").record["tabHoldCount"], 2);
    EXPECT_FALSE(panel.report(R"({"action": "dance"})").accepted);
}

struct ShownMatch : RunningCoach {
    explicit ShownMatch(const char* document = "{}") : RunningCoach(document) {
        bridge.area<bridge::TrackedWindow>().lock()->latest =
            WindowInfo{.process_name = "League of Legends.exe", .is_foreground = true, .bounds = {0, 0, 1920, 1080}};
    }
    // The state has a game id after a tick in which the display ran and none after one in which it
    // didn't, so the id tells the two apart.
    bool runs() {
        run_match_value_display(services, value, live, tick());
        return value.state.lock()->game_id.has_value();
    }
    MatchValueRuntime value{.is_offered = true};
};

TEST(MatchValueDisplay, RunsOnlyInAClassicMatch) {
    EXPECT_TRUE(ShownMatch().runs());
    EXPECT_FALSE(ShownMatch(R"({"betaCoachFeatures": {"matchStateDisplay": false}})").runs());
    // Each change takes away one condition. The map number must match in type too: 11.0 is
    // refused.
    const std::function<void(ShownMatch&)> changes[] = {
        [](auto& m) { m.value.is_offered = false; },
        [](auto& m) { m.settings.store_setting_value("authSession", {}).value(); },
        [](auto& m) { m.bridge.inner.lock()->raw_gameflow_phase = "GameStart"; },
        [](auto& m) { m.bridge.inner.lock()->gameflow_session = {}; },
        [](auto& m) { m.snapshot.member("gameData").set("mapNumber", 12); },
        [](auto& m) { m.snapshot.member("gameData").set("mapNumber", 11.0); },
        [](auto& m) { m.snapshot.member("gameData").set("gameMode", "ARAM"); },
    };
    for (const auto& change : changes) {
        ShownMatch match;
        // The display has to run first; otherwise an empty state afterwards wouldn't prove that it
        // was cleared.
        ASSERT_TRUE(match.runs());
        change(match);
        EXPECT_FALSE(match.runs()) << &change - changes << ": what was shown is forgotten";
    }
}

TEST(MatchValueDisplay, AReleasedScoreboardIsAlwaysTaken) {
    ShownMatch match;
    match.value.is_offered = false;
    match.value.state.lock()->tab_latch = true;
    // A release is taken even where the display isn't offered. If it were refused, the latch would
    // stay set and the next hold wouldn't be counted.
    EXPECT_EQ(handle_match_value_display_receipt(match.services, match.value, parsed(R"({"action": "tab_released"})")),
              parsed(R"({"accepted": true})"));
    EXPECT_FALSE(match.value.state.lock()->tab_latch);
    EXPECT_EQ(handle_match_value_display_receipt(match.services, match.value, parsed(R"({"action": "tab_shown"})")),
              parsed(R"({"accepted": false})"));
}

TEST(MatchValueDisplay, TheScoreboardCountsOnlyInTheGamesWindow) {
    ShownMatch match;
    // The game's window is in front but the key isn't held, so the gate is closed. It needs both,
    // and a minimised window doesn't count as in front.
    EXPECT_FALSE(scoreboard_tab_gate(match.bridge));
    match.bridge.area<overlays::OverlayState>().lock()->scoreboard_key_held = true;
    EXPECT_TRUE(scoreboard_tab_gate(match.bridge));
    EXPECT_TRUE(game_window_in_foreground(match.bridge));
    match.bridge.area<bridge::TrackedWindow>().lock()->latest->is_minimized = true;
    EXPECT_FALSE(scoreboard_tab_gate(match.bridge));
    EXPECT_FALSE(game_window_in_foreground(match.bridge));
}

}
}
