/*
 * Tells the program during a match that the enemy in the middle has used Flash, by a sentence or
 * by a click on the scoreboard, and checks the timer on the overlay. Sentences go in as commands
 * invoked from the overlay page, clicks go through the display to where the page says its elements
 * are. The first test also checks that the stored reminder follows from the report and that a
 * click takes the timer away.
 */
#include <gmock/gmock.h>
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/socket_listener.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/stored_reminders.hpp"

// What the player tells the coach during a match
namespace tarnivel::test {
namespace {

struct InputCommands : CoachedMatch {
    InputCommands() { setenv("DISPLAY", display.name().c_str(), 1); }

    // Returns a reference into the rows, so they must outlive the result. If no row has the role,
    // it refers to a static null value, which the caller can test for.
    static const Json& record_of(const Json& rows, std::string_view role) {
        static const Json none;
        for (const Json& row : rows.items())
            if (row["role"].as_text() == role) return row;
        return none;
    }

    // With a reminder of the opponent in the middle
    StartedProgram start() {
        // The rule's id is r1, by which the first test picks its cards out of the messages.
        return CoachedMatch::start(
            reminder_settings(stored_rule("r1", R"({"conditions": [{"kind": "flash_down", "team": "enemy",
                                                                    "position": "MID", "compare": "gte"}]})")));
    }
};

TEST_F(InputCommands, AnEnemysFlashIsCounted) {
    StartedProgram program = start();
    program.wait_for_main_window();
    // The game window starts 40 pixels below the top of the screen, so 40 is added to a height
    // within the page before a click.
    const ScriptedGameWindow window({0, 40, 1280, 720}, display.name());
    begin_match();
    play(story_at(300));
    const auto ask = [&](std::string_view op, std::string_view text) {
        const Json payload = Json::object({{"op", op}, {"text", text}, {"source", "voice"}});
        return program.invoke("overlay-main", "coach_voice_control", Json::object({{"payload", payload}}));
    };
    SocketListener listener;
    // A question, a teammate and a misheard word: none of them may be taken for a report.
    for (const char* no_report : {"Enemy mid, no flash?", "my mid has no flash", "enemy mid blue flash"})
        EXPECT_EQ(ask("report_flash", no_report)["handled"], Json(false)) << no_report;
    EXPECT_EQ(ask("report_flash", "Enemy mid, no flash.")["recorded"], Json(true));
    // The timer counts down from 300 seconds, so it reads 5:00 at first and 4:59 a second later;
    // both forms fit.
    program.wait_until("overlay-main", R"(/^×Syndra Flash ~[45]:\d\d$/.test(
        document.querySelector("[data-surface=flash-timers]")?.textContent ?? ""))");

    // Plays a moment later in the match and counts the cards of rule r1 among the messages so far.
    // The three rounds below must add up to one, whichever of them brings the card.
    const auto card = [&] {
        play(story_at(301));
        int cards = 0;
        for (const Json& message : listener.until_now())
            cards += message["data"]["coachNoticeDecision"]["ruleId"].as_text() == "r1" ? 1 : 0;
        return cards;
    };
    EXPECT_EQ(card() + card() + card(), 1);

    // The timer can be taken away while the game has the mouse.
    const auto place = [&] {
        // Gives the middle of the button in page coordinates, rounded to whole pixels, or no array
        // once the button is gone.
        return program.evaluate("overlay-main", R"((() => {
            const box = document.querySelector("[data-surface=flash-timers] button")?.getBoundingClientRect();
            return box && [box.left + box.width / 2, box.top + box.height / 2].map((value) => Math.round(value));
        })())");
    };
    // The place is asked for anew before each click, since the button may move. A button with top
    // 10 and height 20 has its middle at 20 and is clicked at 60 on the screen.
    EXPECT_TRUE(eventually([&] {
        const Json button = place();
        if (!button.is_array()) return true;
        display.click(static_cast<int>(button[0].as_i64().value()), 40 + static_cast<int>(button[1].as_i64().value()));
        return false;
    }));

    // The same sentence was refused as a report above. As an input command it is accepted, and the
    // answer tells how it was understood.
    const Json misheard = ask("input_command", "enemy mid blue flash");
    EXPECT_EQ(misheard["recorded"], Json(true));
    EXPECT_EQ(misheard["message"], Json("Logged the enemy mid laner's Flash. Back in about 300 seconds."));
}

TEST_F(InputCommands, AClickOnTheScoreboardTellsOfFlashToo) {
    constexpr unsigned long tab = 0xff09;
    StartedProgram program = start();
    program.wait_for_main_window();
    const ScriptedGameWindow window({0, 40, 1280, 720}, display.name());
    begin_match();
    Json match = story_at(300);
    // Each player gets Flash before the match is played, so the row in the middle has one to click
    // on.
    for (Json& player : match.member("allPlayers").items())
        player.set("summonerSpells", parsed(R"({"summonerSpellOne": {"displayName": "Flash"},
                                                "summonerSpellTwo": {"displayName": "Ignite"}})"));
    play(std::move(match));

    // Stays pressed through all the tries below and is released after them.
    display.press_key(tab);
    const Json ask_rows = parsed(R"({"payload": {"op": "scoreboard_flash_geometry"}})");
    // One try: ask where the rows are, click the middle of the MID row, then look for the timer.
    // With left 600 and width 40 the click goes to 620. The timer may appear only after the look,
    // in which case a later round finds it.
    const auto is_counted = [&] {
        const Json geometry = program.invoke("overlay-main", "coach_voice_control", ask_rows);
        const Json& row = record_of(geometry["rows"], "MID");
        const auto middle = [&](const char* edge, const char* size) {
            return static_cast<int>(row[edge].as_f64().value_or(0) + row[size].as_f64().value_or(0) / 2);
        };
        // As long as the program names no such row there is nothing to click, and the round just
        // looks at the timer.
        if (!row.is_null()) display.click(middle("left", "width"), 40 + middle("top", "height"));
        return program.evaluate("overlay-main", R"(/^×Syndra Flash ~/.test(
            document.querySelector("[data-surface=flash-timers]")?.textContent ?? ""))") == Json(true);
    };
    EXPECT_TRUE(eventually(is_counted));
    display.release_key(tab);
}

}
}
