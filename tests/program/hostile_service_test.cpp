/*
 * Gives the program two backend answers that each carry a text of twenty million characters, one
 * as the title of the opening brief and one as the name of a task. After the match has begun and
 * the brief has been dealt with, it measures how long two pages take to answer a tiny script.
 */
#include <gtest/gtest.h>
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/match_story.hpp"
#include "support/net/socket_listener.hpp"
#include "support/program/coached_match.hpp"
#include "support/stored_reminders.hpp"

// A service that has been taken over may say what it likes, but it stops no window.
namespace tarnivel::test {
namespace {

struct HostileService : CoachedMatch {
    ScriptedBackend backend;
};

// How long the window's page took to answer, at worst, in that time
Duration longest_wait(StartedProgram& program, std::string_view window, Duration time) {
    // Each question is sent after the former one was answered, so a page that hangs shows up as
    // one long wait. The last question may end after the given time.
    Duration longest{};
    const TimePoint end = system_clock().now() + time;
    while (system_clock().now() < end) {
        const TimePoint asked = system_clock().now();
        program.evaluate(window, "1");
        longest = std::max(longest, system_clock().now() - asked);
    }
    return longest;
}

TEST_F(HostileService, StopsNoWindowWithTextsWithoutEnd) {
    // Five characters a round make four million rounds.
    std::string text;
    while (text.size() < 20'000'000) text += "word ";
    backend.answer("POST /api/coach/mainline", Json::object({{"opening_brief", Json::object({{"title", text}})}}));
    Json tasks = parsed(R"({"schemaVersion": "quest_plan_v1", "planId": "p1", "role": "MID",
        "phaseGroups": [{"phaseId": "early_plan", "activeTaskIds": ["farm"]}], "tasksById": {"farm": {"taskId": "farm"}}})");
    tasks.member("tasksById").member("farm").set("name", text);
    backend.answer("POST /api/coach/quest-plan", tasks);

    StartedProgram program = start(reminder_settings(stored_rule()));
    program.wait_for_main_window();
    setenv("DISPLAY", display.name().c_str(), 1);
    const ScriptedGameWindow window(Bounds{0, 0, 1280, 720}, display.name());
    begin_match();
    SocketListener listener;
    play_on(30);
    // Updates with another status are passed over. The measurement starts once the oversized brief
    // has been given up as unavailable, so it does not merely time pages that have yet to meet it.
    while (listener.next("OPENING_BRIEF_UPDATE")["openingBriefStatus"] != Json("unavailable")) {
    }
    for (const char* page : {"main", "overlay-main"}) EXPECT_LT(longest_wait(program, page, 3s), 2s) << page;
}

}
}
