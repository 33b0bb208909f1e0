#include "commands/settings/recording_commands.hpp"
#include "support/commands/command_test.hpp"

namespace tarnivel::commands {
namespace {

struct RecordingCommands : test::CommandTest {
    RecordingCommands() { add_recording_commands(registry); }
};

TEST_F(RecordingCommands, WithoutARecorderNothingIsDeleted) {
    for (const char* command : {"recording_get_state", "recording_get_storage_stats", "recording_cleanup_storage"})
        EXPECT_EQ(call(command, R"({"payload":null})"), "recording_runtime_unavailable") << command;
}

}
}
