#include "commands/settings/recording_commands.hpp"
#include <gmock/gmock.h>
#include "services/settings/recording_defaults.hpp"
#include "support/commands/command_test.hpp"

namespace tarnivel::commands {
namespace {

struct RecordingCommands : test::CommandTest {
    RecordingCommands() { add_recording_commands(registry, context); }
};

TEST_F(RecordingCommands, TheUpgradeIsToldOnceAndMaySwitchRecordingOff) {
    ASSERT_TRUE(settings.change_settings([](settings::SettingsDocument& document) -> Result<> {
        document.set("recordingDefaultOn", settings::NoticeState{.upgrade_pending = true}.to_json());
        return {};
    }));
    ASSERT_TRUE(settings::raise_recording_notice(settings, settings::RecordingNotice::first_recording));
    ASSERT_TRUE(settings::raise_recording_notice(settings, settings::RecordingNotice::low_disk));
    EXPECT_EQ(call("recording_get_notices"), R"(["upgrade","lowDisk","firstRecording"])");

    EXPECT_EQ(call("recording_acknowledge_notice", R"({"notice":"upgrade","disable":true})"), "null");
    EXPECT_THAT(take_events(), testing::ElementsAre(R"(auto-config-updated {"recordingEnabled":false})"));
    EXPECT_EQ(call("recording_acknowledge_notice", R"({"notice":"lowDiskStopped","disable":false})"), "null");
    EXPECT_EQ(call("recording_get_notices"), R"(["lowDisk","firstRecording"])");
    EXPECT_EQ(call("recording_get_notices", "{}", "overlay-main"), "recording_setup_main_window_only");
}

TEST_F(RecordingCommands, WithoutARecorderNothingIsDeleted) {
    for (const char* command : {"recording_get_state", "recording_get_storage_stats", "recording_cleanup_storage"})
        EXPECT_EQ(call(command, R"({"payload":null})"), "recording_runtime_unavailable") << command;
}

}
}
