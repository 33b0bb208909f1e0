/*
 * Checks what written lines, clicks and scoreboard reports do to the timers of a FlashRoom, and
 * how those timers run down. Requests go through FlashReporter or straight to FlashTimerState, and
 * the result is read back with outcome and running. Game time drives the countdown, the wall clock
 * stands in when a tick brings no game time, and a match not observed for a few seconds counts as
 * unknown. Moving now without a tick is therefore a step of its own in these tests.
 */
#include "coach/voice/flash/flash_reports.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "coach/voice/flash/flash_room.hpp"

namespace tarnivel::coach {
namespace {

using Heard = FlashReporter::Heard;

// Boils an answer down to one line. An answer without a message still ends in the blank, hence
// "ignored " in the tables.
std::string outcome(const Json& answer) {
    const std::string_view taken = answer["handled"].as_bool() == true ? "handled" : "ignored";
    return fmt::format("{}{} {}", taken, answer["recorded"].as_bool() == true ? " recorded" : "",
                       text_of(answer["message"]));
}

TEST(FlashReports, ALineStartsATimer) {
    struct Case {
        const char *line, *expected;
        Heard heard = Heard::as_written;
    };
    // The player is mid, so an unnamed enemy means the one in MID. An unclear role gets a question
    // back, except beside a waiting reminder, where the line is left for the reminder.
    const Case cases[] = {
        {"Enemy mid, no flash.", "handled recorded Logged the enemy mid laner's Flash. Back in about 300 seconds."},
        {"对面没闪", "handled recorded Logged the enemy mid laner's Flash. Back in about 300 seconds."},
        {"狐狸没闪", "handled recorded Logged the enemy mid laner's Flash. Back in about 300 seconds."},
        {"garen no flash", "handled recorded Logged the enemy top laner's Flash. Back in about 300 seconds."},
        {"enemy mid top no flash", "handled Say which enemy role used Flash, for example: enemy mid no Flash."},
        {"enemy mid top no flash", "ignored ", Heard::beside_reminder},
        {"Enemy mid, no flash?", "ignored "},
        {"my mid has no flash", "ignored "},
        {"lux no flash", "ignored "},
        {"enemy mid blue flash", "ignored "},
        {"enemy mid blue flash", "handled recorded Logged the enemy mid laner's Flash. Back in about 300 seconds.",
         Heard::as_spoken},
        {"zed blue flash", "ignored ", Heard::as_spoken},
    };
    // A new room for each line, since a second report on the same enemy would be answered as
    // already logged.
    for (const Case& c : cases) EXPECT_EQ(outcome(FlashRoom().say(c.line, c.heard)), c.expected) << c.line;

    FlashRoom room;
    EXPECT_EQ(outcome(room.reporter(false).report_flash_from_text("对面中单没闪", Heard::as_written)),
              "handled recorded 已记录敌方中单闪现，按已知信息估算约300秒。");
    room.now += 1000;
    // One second after the first report this is a repeat: handled, but not recorded again.
    EXPECT_EQ(outcome(room.say("对面中单没闪")), "handled That Flash timer is already logged.");
    room.now += 1000;
    // Two seconds after the first report the same enemy can be logged anew. The 350 blanks in
    // front do no harm, unlike the 350 letters behind the sentence in the next check.
    EXPECT_EQ(outcome(room.say(std::string(350, ' ') + "对面中单没闪")).substr(0, 16), "handled recorded");
    EXPECT_EQ(outcome(room.say("对面中单没闪" + std::string(350, 'x'))), "ignored ");
    // Now 5001 ms have passed since the room's only tick; at 2000 ms the match still counted as
    // seen.
    room.now += 3001;
    EXPECT_EQ(outcome(room.say("对面中单没闪")), "ignored ") << "the coach sees no match";

    FlashRoom bridge;
    // The constructor has already ticked with map 11, so the new number reaches the state only
    // with another tick. On this map an unnamed enemy isn't taken for a lane opponent, and the
    // cooldown is 300 / 1.70 = 176.
    bridge.map = 12;
    bridge.tick(600);
    EXPECT_EQ(outcome(bridge.say("对面没闪")),
              "handled Say which enemy role used Flash, for example: enemy mid no Flash.");
    EXPECT_EQ(bridge.say("ahri no flash")["timer"]["cooldownSeconds"], Json(176));
}

TEST(FlashReports, AClickStartsATimerAndAnotherEditsIt) {
    FlashRoom room;
    // 30 of 300 seconds have gone, which leaves 270. The next click claims 1000, but 60 seconds
    // are left at the least.
    EXPECT_EQ(outcome(room.reporter().record_flash_click("MID", "None", 30)),
              "handled recorded Logged Enemy Mid Flash (270s left).");
    EXPECT_EQ(outcome(room.reporter().record_flash_click("", "Jinx", 1000)),
              "handled recorded Logged Enemy ADC Flash (60s left).");
    EXPECT_EQ(outcome(room.reporter().record_flash_click("", "", 0)),
              "handled I can't confirm that enemy yet, so no timer started.");
    EXPECT_EQ(outcome(room.reporter().record_flash_click("", "Lux", 0)),
              "handled I can't confirm that enemy yet, so no timer started.");
    // Garen's entry in the room lists Ghost and Teleport, and a click is checked against that.
    EXPECT_EQ(outcome(room.reporter().record_flash_click("TOP", "Garen", 0)),
              "handled That enemy does not have Flash, so no timer started.");
    EXPECT_EQ(room.running(), "Jinx 60, Ahri 270");

    struct Case {
        int by;
        const char* running;
        int adjusted;
    };
    // The cases build on one another, all on Jinx's timer. A step counts for 60 seconds at most,
    // so -90 takes 90 down to 30, and the timer stops at 1. adjustedSeconds is the distance from
    // the full 300, earlier clicks included: 90 left is -210.
    for (const Case& c : {Case{30, "Jinx 90, Ahri 270", -210}, Case{-90, "Jinx 30, Ahri 270", -270},
                          Case{-40, "Jinx 1, Ahri 270", -299}, Case{0, "Jinx 1, Ahri 270", 0}}) {
        const Json adjusted = room.state.adjust_flash_timer("ADC", "", c.by, room.now);
        EXPECT_EQ(room.running(), c.running);
        // A step of 0 changes nothing and its answer has no such number, so 0 stands in although
        // the timer is still at -299.
        EXPECT_EQ(adjusted["timer"]["adjustedSeconds"].as_i64().value_or(0), c.adjusted);
    }
    // 270 + 60 would pass the full cooldown, so the timer stops at 300 and the adjustment is back
    // to 0.
    EXPECT_EQ(room.state.adjust_flash_timer("", "Ahri", 60, room.now)["timer"]["adjustedSeconds"], Json(0));
    EXPECT_EQ(room.running(), "Jinx 1, Ahri 300");
    // Clearing an enemy who has no timer is still handled; the cleared field tells the difference.
    EXPECT_EQ(room.state.clear_flash_timer("TOP", "", room.now), parsed(R"({"handled": true, "cleared": false})"));
    EXPECT_EQ(room.state.clear_flash_timer("", "阿狸", room.now), parsed(R"({"handled": true, "cleared": true})"));
    EXPECT_EQ(room.running(), "Jinx 1");
}

TEST(FlashReports, AClickOnTheScoreboardLeavesARunningTimerAlone) {
    FlashRoom room;
    const Json first = room.reporter().record_flash_report("MID", "Ahri", {{0.5, 0.25}});
    EXPECT_EQ(first["timer"]["inputMethod"], Json("scoreboard_click"));
    EXPECT_EQ(first["timer"]["scoreboardAnchor"], parsed(R"({"nx": 0.5, "ny": 0.25})"));
    room.pass(10, 610);
    // Another anchor ten seconds later neither moves the first one nor restarts the countdown.
    const Json second = room.reporter().record_flash_report("MID", "Ahri", {{2, 0}});
    EXPECT_EQ(second["existing"], Json(true));
    EXPECT_EQ(second["timer"]["scoreboardAnchor"], first["timer"]["scoreboardAnchor"]);
    EXPECT_EQ(room.running(), "Ahri 290");
}

TEST(FlashTimers, RunByTheGamesTimeWhileItIsKnown) {
    FlashRoom room;
    room.say("enemy mid no flash");
    // 100 seconds pass on the wall clock but none in the game.
    room.pass(100, 600);
    EXPECT_EQ(room.running(), "Ahri 300") << "the game was paused";
    room.pass(1, 899.5);
    EXPECT_EQ(room.running(), "Ahri 0.5");
    room.pass(1, 900);
    EXPECT_EQ(room.running(), "");

    room.say("enemy mid no flash");
    // The report was made at game time 900. With no game time in this tick, the 299 wall seconds
    // count instead: 300 - 299 = 1.
    room.pass(299, {});
    EXPECT_EQ(room.running(), "Ahri 1");
    room.pass(1, {});
    EXPECT_TRUE(room.state.timers.empty()) << "the wall clock stands in";

    room.tick(1200);
    room.say("enemy mid no flash");
    // The timers are hidden while the match is stale but not thrown away: the tick at 1203 shows
    // 297 again, three game seconds after the report.
    room.now += 3001;
    EXPECT_EQ(room.running(), "") << "nobody knows";
    room.tick(1203);
    EXPECT_EQ(room.running(), "Ahri 297");
    // Timers belong to one game, so a new id ends them.
    room.game_id = "7002";
    room.tick(0);
    EXPECT_EQ(room.running(), "");
}

TEST(FlashTimers, TellApartTwoWhoPlayTheSameChampion) {
    FlashRoom room;
    room.roster.set("ADC", "Ahri");
    // Entry 4 is Jinx. Both the roster and the live match have to name Ahri twice, and the role
    // then tells the two timers apart.
    room.game = changed_at(room.game, "/allPlayers/4/championName", "Ahri");
    room.tick(600);
    room.reporter().record_flash_click("MID", "Ahri", 0);
    room.reporter().record_flash_click("ADC", "Ahri", 100);
    EXPECT_EQ(room.running(), "Ahri 200, Ahri 300");
    room.state.clear_flash_timer("MID", "Ahri", room.now);
    EXPECT_EQ(room.running(), "Ahri 200");
}

}
}
