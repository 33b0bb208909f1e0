/*
 * Lets a scripted sidecar report six champions close together on the minimap and waits for the
 * task that the backend gives for such a fight to show in the overlay. The match runs first
 * without a sighting, and no task may be asked for until the sidecar shows one.
 */
#include <gmock/gmock.h>
#include "support/backend/scripted_backend.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/match_story.hpp"
#include "support/parsed.hpp"
#include "support/program/coached_match.hpp"
#include "support/sidecar/scripted_sidecar.hpp"

namespace tarnivel::test {
namespace {

// Six of these champions at the dragon's pit
Json gathering() {
    Json icons = Json::array();
    int x = 9600;
    // x grows before it is used, so the six stand 80 apart from 9680 to 10080, with the same y.
    for (const char* champion : {"Ahri", "Vi", "Thresh", "Syndra", "LeeSin", "Nautilus"})
        icons.push(Json::object({{"champion", champion},
                                 {"confidence", 0.95},
                                 {"game_coord", Json::object({{"x", x += 80}, {"y", 4400}, {"xy_valid", true}})}}));
    return Json::object({{"heroes", Json::array()}, {"minimap_champions", std::move(icons)}});
}

TEST(FightTasks, AreShownWhereBothTeamsGather) {
    // The fixture is used as a plain object here, which needs a TestBody of its own because that
    // of testing::Test is abstract. The sidecar comes before the variable that holds its path, and
    // both exist before start runs the program.
    struct Fight : CoachedMatch {
        void TestBody() override {}
        ScriptedBackend backend;
        ScriptedSidecar sidecar;
        Variable executable{"TARNIVEL_OSTREL_EXE", sidecar.program().string()};
    } fight;
    constexpr std::string_view request = "POST /api/coach/teamfight-taskbar";
    fight.backend.answer(request, parsed(R"({"schemaVersion": "teamfight_taskbar_v1", "state": "available",
        "activeTaskIds": ["peel"], "tasksById": {"peel": {"goalText": "Stay beside Jinx"}}})"));
    StartedProgram program = fight.start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for_main_window();
    setenv("DISPLAY", fight.display.name().c_str(), 1);
    const ScriptedGameWindow window({0, 0, 1280, 720}, fight.display.name());
    fight.play_on(260);
    fight.begin_match();
    program.wait_until("overlay-main", "!!document.querySelector('.left-edge')");
    // The overlay's left edge is already there, so a count of 0 means that the program is at work
    // in the match and has still not asked.
    EXPECT_EQ(fight.backend.times_seen(request), 0) << "nobody has seen them yet";
    fight.sidecar.show(gathering());
    ASSERT_TRUE(fight.backend.wait_for(request));
    program.wait_until("overlay-main",
                       "!!document.querySelector('[data-surface=quest-log]')?.innerText.includes('Stay beside Jinx')");
}

}
}
