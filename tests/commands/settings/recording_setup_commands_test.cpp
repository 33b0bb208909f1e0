/*
 * Drives the recording setup page's commands: the notices it shows and closes, and the preferences
 * it reads and saves. Settings written by one call are read back through another, and take_events
 * shows what the windows were told in between. The refused payloads run after a good save, so that
 * any trace they left would show against it. Calls from an overlay window are turned away.
 */
#include "commands/settings/recording_setup_commands.hpp"
#include <gmock/gmock.h>
#include "services/recording/setup/recording_preferences.hpp"
#include "services/recording/video/video_quality.hpp"
#include "services/settings/recording_defaults.hpp"
#include "services/settings/shortcut_settings.hpp"
#include "support/commands/command_test.hpp"
#include "support/full_disk.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

struct RecordingSetupCommands : test::CommandTest {
    // The registry gets its commands only after the shortcut settings are lent to the application.
    // As a member, shortcuts is already constructed when this body runs.
    RecordingSetupCommands() {
        application.managed().lend(shortcuts);
        add_recording_setup_commands(registry, context);
    }
    // The current preferences are set through a free function and outlive the fixture, so they are
    // emptied here to keep one test's choice out of the next.
    ~RecordingSetupCommands() override { recording::set_current_recording_preferences({}); }

    settings::ShortcutSettings shortcuts{settings};
};

TEST_F(RecordingSetupCommands, TheUpgradeIsToldOnceAndMaySwitchRecordingOff) {
    // The pending upgrade is written straight into the document, as the state a user would start
    // with. The other two notices are raised through the service.
    ASSERT_TRUE(settings.change_settings([](settings::SettingsDocument& document) -> Result<> {
        document.set("recordingDefaultOn", settings::NoticeState{.upgrade_pending = true}.to_json());
        return {};
    }));
    ASSERT_TRUE(settings::raise_recording_notice(settings, settings::RecordingNotice::first_recording));
    ASSERT_TRUE(settings::raise_recording_notice(settings, settings::RecordingNotice::low_disk));
    // The order of the answer is not the order of raising: firstRecording was raised before
    // lowDisk but is listed after it.
    EXPECT_EQ(call("recording_get_notices"), R"(["upgrade","lowDisk","firstRecording"])");

    EXPECT_EQ(call("recording_acknowledge_notice", R"({"notice":"upgrade","disable":true})"), "null");
    EXPECT_THAT(take_events(), testing::ElementsAre(R"(auto-config-updated {"recordingEnabled":false})"));
    // Closing a notice that is not pending still answers null and leaves the list as it was. Only
    // upgrade is gone, from the call before.
    EXPECT_EQ(call("recording_acknowledge_notice", R"({"notice":"lowDiskStopped","disable":false})"), "null");
    EXPECT_EQ(call("recording_get_notices"), R"(["lowDisk","firstRecording"])");
    EXPECT_EQ(call("recording_get_notices", "{}", "overlay-main"), "recording_setup_main_window_only");
}

TEST_F(RecordingSetupCommands, ANoticeCanBeClosedWhileTheDiskIsFull) {
    // This has to be stored before FullDisk is created, because later writes are meant to fail.
    settings.commit_setting_value("recordingDefaultOn", settings::NoticeState{.upgrade_pending = true}.to_json())
        .value();
    const test::FullDisk full;
    // Raising reports that it could not be saved, yet the notice is listed on the next line. A
    // failed write must not swallow the warning about the very disk that is full.
    EXPECT_FALSE(settings::raise_recording_notice(settings, settings::RecordingNotice::low_disk));
    EXPECT_EQ(call("recording_get_notices"), R"(["upgrade","lowDisk"])");
    EXPECT_EQ(call("recording_acknowledge_notice", R"({"notice":"lowDisk","disable":false})"), "null");
    // Switching recording off has to be saved, so this call reports the failure. The notice is
    // closed all the same: only upgrade was left before it, and the list below no longer holds
    // lowDisk.
    EXPECT_THAT(call("recording_acknowledge_notice", R"({"notice":"upgrade","disable":true})"),
                testing::StartsWith("recording_notice_save_failed"));
    EXPECT_EQ(call("recording_get_notices"), R"(["upgrade"])");
}

TEST_F(RecordingSetupCommands, WhatIsSavedComesBackAndAllWindowsHearOfIt) {
    const Json before = parsed(call("recording_get_setup"));
    EXPECT_EQ(before["settings"]["completed"], Json(false));
    EXPECT_EQ(before["settings"]["recordingEnabled"], Json(true));
    EXPECT_TRUE(recording::is_recording_quality(before["recommendation"]["quality"].as_text().value()));
    EXPECT_EQ(before["shortcuts"].size(), 17u);

    // canonical needs a path that exists, so it is applied to the temporary folder and the last
    // part is appended afterwards. The saved directory is compared as text further down.
    const std::string chosen = (std::filesystem::canonical(folder.path()) / "Tarnivel").string();
    const Json preferences = Json::object({{"quality", "720p60"},
                                           {"directory", chosen},
                                           {"autoCleanup", true},
                                           {"maxStorageGiB", 100},
                                           {"audioEnabled", true}});
    const auto save = [&](const Json& payload) {
        return call("recording_save_setup", Json::object({{"payload", payload}}).to_text());
    };
    const Json saved = parsed(save(Json::object(
        {{"preferences", preferences}, {"enabled", true}, {"shortcuts", parsed(R"({"refresh": "F9"})")}})));
    // The answer holds the five preferences as sent plus four fields the page did not put among
    // them. recordingEnabled comes from the separate enabled flag, and completed turns from false
    // to true with this first save.
    EXPECT_EQ(saved["settings"],
              changed(preferences, R"({"engine": "native", "telemetryEnabled": true, "recordingEnabled": true,
                                       "completed": true})"));
    EXPECT_EQ(saved, parsed(call("recording_get_setup")));
    // One save makes exactly two events, the recording switch first and the shortcuts second.
    const auto events = take_events();
    ASSERT_EQ(events.size(), 2u);
    EXPECT_EQ(events[0], R"(auto-config-updated {"recordingEnabled":true})");
    EXPECT_THAT(events[1], testing::HasSubstr(R"("refresh":"F9")"));

    // An empty directory is an error only while recording is to be enabled and the page has not
    // allowed it to be missing. The loop at the end saves the same preferences in the two
    // permitted ways.
    const Json nowhere = changed(preferences, R"({"directory": ""})");
    const struct {
        Json payload;
        const char* answer;
    } refused[] = {
        {Json::object({{"preferences", nowhere}, {"enabled", true}}), "recording_directory_required"},
        {Json::object({{"preferences", changed(preferences, R"({"maxStorageGiB": 0})")}}),
         "recording_directory_or_quota_invalid"},
        {Json::object({{"preferences", preferences}, {"shortcuts", parsed(R"({"other": "F9"})")}}),
         "recording_shortcut_patch_invalid"},
        {Json::object({{"preferences", parsed("{}")}}),
         "invalid args `payload` for command `recording_save_setup`: missing or invalid field in preferences"}};
    for (const auto& [payload, answer] : refused) EXPECT_EQ(save(payload), answer) << payload.to_text();
    // Each refusal must leave the stored setup untouched, even the one whose preferences were good
    // and only the shortcut name was wrong.
    EXPECT_EQ(saved, parsed(call("recording_get_setup")));

    for (const Json& may_be_nowhere :
         {Json::object({{"preferences", nowhere}, {"enabled", true}, {"allowMissingDirectory", true}}),
          Json::object({{"preferences", nowhere}, {"enabled", false}})})
        EXPECT_EQ(parsed(save(may_be_nowhere))["settings"]["directory"], Json("")) << may_be_nowhere.to_text();
}

TEST_F(RecordingSetupCommands, AreForTheMainWindow) {
    for (const char* command : {"recording_get_setup", "recording_pick_directory", "recording_get_notices"})
        EXPECT_EQ(call(command, "{}", "overlay-main"), "recording_setup_main_window_only") << command;
}

}
}
