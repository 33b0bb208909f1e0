/*
 * Tests the commands that show a recording and the numbers to compare a match by. The fixture
 * registers them, connects p-1 and leaves a finished recording of match 7001 with one scene and no
 * video; ask() then calls a command by the end of its name.
 */
#include "commands/postgame/review_commands.hpp"
#include "commands/postgame/reviewing_player.hpp"
#include "support/client_matches.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

struct ReviewCommands : test::ReviewingPlayer {
    ReviewCommands() {
        add_review_commands(registry, context);
        connect("p-1");
        test::WrittenRecording recording = record();
        recording.add_scene("kill", 620);
        recording.finish_without_video("no_game_window");
    }
    Json ask(std::string_view about) {
        return parsed(call(fmt::format("postgame_get_{}", about), R"({"gameId": 7001})"));
    }
};

TEST_F(ReviewCommands, ShowARecordingToItsPlayerAlone) {
    EXPECT_EQ(ask("local_playback")["sceneCount"], 1);
    EXPECT_EQ(ask("performance_inputs")["current"]["gameId"], 7001);

    // Without a known account the playback is refused with an error inside the answer, while the
    // comparison goes on. Only signing out, further down, makes both null.
    settings::set_current_account_puuid("");  // the client has just named him
    EXPECT_EQ(ask("local_playback")["error"], "postgame_account_binding_changed");
    EXPECT_EQ(ask("performance_inputs")["current"]["gameId"], 7001) << "numbers of his own list can be compared";

    settings.commit_setting_value("authSession", Json()).value();
    for (const char* about : {"local_playback", "performance_inputs"}) EXPECT_TRUE(ask(about).is_null()) << about;
}

TEST_F(ReviewCommands, CompareAMatchOfWhichOnlyTheDetailsAreKept) {
    // Match 7002 has no recording, so the numbers must come from the stored detail.
    match_store::store_canonical_match("riot:p-1", 7002, "lcu", test::client_match(7002)).value();
    const Json inputs = parsed(call("postgame_get_performance_inputs", R"({"gameId": 7002})"));
    EXPECT_EQ(inputs["current"]["killParticipation"], 0.75);
}

}
}
