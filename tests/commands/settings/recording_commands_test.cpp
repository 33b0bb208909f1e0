/*
 * Calls the recording commands once without a recorder and once with one while the sound server
 * stays silent. The first case must give an error for each command, the second a prompt answer.
 */
#include "commands/settings/recording_commands.hpp"
#include "commands/settings/recognition_commands.hpp"
#include "services/live_client/recording_live_client.hpp"
#include "services/recording/recording.hpp"
#include "support/commands/command_test.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/silent_sound_server.hpp"

namespace tarnivel::commands {
namespace {

struct RecordingCommands : test::CommandTest {
    RecordingCommands() { add_recording_commands(registry); }
};

TEST_F(RecordingCommands, WithoutARecorderNothingIsDeleted) {
    for (const char* command : {"recording_get_state", "recording_get_storage_stats", "recording_cleanup_storage"})
        EXPECT_EQ(call(command, R"({"payload":null})"), "recording_runtime_unavailable") << command;
}

TEST_F(RecordingCommands, NoWindowWaitsForTheSoundServer) {
    add_recognition_commands(registry, context);
    const test::SilentSoundServer silent;
    test::ScriptedHttp http;
    live_client::LiveClientPoll game(http, state, settings);
    recording::RecordingRuntime recorder(context, game);
    // Lending the recorder is what turns recording_runtime_unavailable into a real state. The
    // silent server exists before the recorder does, and windows_waited is checked after both
    // commands that report the recording status, since either could hold up a window.
    application.managed().lend(recorder);
    EXPECT_EQ(parsed(call("recording_get_state"))["status"], "disabled");
    EXPECT_LT(windows_waited, 500ms);
    EXPECT_EQ(parsed(call("settings_get_runtime_diagnostics"))["recording"]["status"], "disabled");
    EXPECT_LT(windows_waited, 500ms);
}

}
}
