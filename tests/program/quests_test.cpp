#include <gmock/gmock.h>
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/match_story.hpp"
#include "support/net/socket_listener.hpp"
#include "support/parsed.hpp"
#include "support/program/coached_match.hpp"

namespace tarnivel::test {
namespace {

TEST_F(CoachedMatch, SaysWhyThereAreNoTasks) {
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for("main_ready");
    program.wait_until("main", "document.hasFocus()");  // the game last, so that the player looks at it
    setenv("DISPLAY", display.name().c_str(), 1);
    const ScriptedGameWindow window({0, 0, 1280, 720}, display.name());
    SocketListener listener;
    begin_match();
    play(story_at(300));

    Json state = listener.next("QUEST_RUNTIME_STATE_UPDATE");
    while (state["unavailable"]["reason"] != Json("backend_unavailable"))
        state = listener.next("QUEST_RUNTIME_STATE_UPDATE");
    EXPECT_EQ(state["state"], Json("unavailable"));
    EXPECT_EQ(state["role"], Json("MID"));
    EXPECT_EQ(state["gameId"], Json(7001));
    const Json line =
        program.wait_until("overlay-main", "document.querySelector('[data-surface=quest-log]')?.innerText");
    EXPECT_THAT(std::string(*line.as_text()), testing::HasSubstr("Tasks can't be loaded"));
}

}
}
