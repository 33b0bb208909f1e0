#include <gmock/gmock.h>
#include "support/net/match_story.hpp"
#include "support/net/socket_listener.hpp"
#include "support/parsed.hpp"
#include "support/program/coached_match.hpp"

namespace tarnivel::test {
namespace {

TEST_F(CoachedMatch, SaysWhyThereAreNoTasks) {
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for("main_ready");
    SocketListener listener;
    begin_match();
    play(story_at(300));

    Json state = listener.next("QUEST_RUNTIME_STATE_UPDATE");
    while (state["unavailable"]["reason"] != Json("backend_unavailable"))
        state = listener.next("QUEST_RUNTIME_STATE_UPDATE");
    EXPECT_EQ(state["state"], Json("unavailable"));
    EXPECT_EQ(state["role"], Json("MID"));
    EXPECT_EQ(state["gameId"], Json(7001));
}

}
}
