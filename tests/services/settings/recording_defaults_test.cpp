/*
 * Covers the recording switch in autoTriggerConfig and the values that change along with it.
 * set_recording_enabled edits a document in memory and may settle the record in
 * recordingDefaultOn, while update_auto_trigger_config and commit_recording_setup write through
 * Settings. The setup joins preferences, switch and shortcuts in one commit, so the tests compare
 * the whole document before and after a refusal.
 */
#include "services/settings/recording_defaults.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

TEST(RecordingDefaults, SwitchingOffAnswersThePendingNotice) {
    struct Case {
        const char* name;
        const char* before;
        bool enabled;
        const char* notices;
    };
    // Only switching off with upgradePending true rewrites the record. It then gets its full set
    // of members, and the notice object {"lowDisk": null} becomes the text "lowDisk".
    // legacySilentAudioDefault is added only where recordingPreferences is absent. A diskNotice of
    // 1 makes the record unreadable, and it is left as it was.
    const Case cases[] = {
        {"off", R"({"recordingDefaultOn": {"upgradePending": true}})", false,
         R"({"diskNotice":null,"firstRecordingAcknowledged":false,"firstRecordingPending":false,"legacySilentAudioDefault":true,"upgradePending":false})"},
        {"off, with preferences",
         R"({"recordingPreferences": {}, "recordingDefaultOn": {"upgradePending": true, "diskNotice": {"lowDisk": null}}})",
         false,
         R"({"diskNotice":"lowDisk","firstRecordingAcknowledged":false,"firstRecordingPending":false,"upgradePending":false})"},
        {"on", R"({"recordingDefaultOn": {"upgradePending": true}})", true, R"({"upgradePending":true})"},
        {"nothing pending", R"({"recordingDefaultOn": {"upgradePending": false}})", false,
         R"({"upgradePending":false})"},
        {"an unreadable record", R"({"recordingDefaultOn": {"upgradePending": true, "diskNotice": 1}})", false,
         R"({"diskNotice":1,"upgradePending":true})"},
    };
    for (const Case& c : cases) {
        SettingsDocument document(parsed(c.before));
        set_recording_enabled(document, c.enabled);
        EXPECT_EQ(document["recordingDefaultOn"].to_text(), c.notices) << c.name;
        // Checked for every case, because the switch has to change even when the notices can't be
        // touched.
        EXPECT_EQ(recording_enabled_setting(document["autoTriggerConfig"]), c.enabled) << c.name;
    }
}

TEST(RecordingDefaults, RecordingIsOnUnlessSwitchedOff) {
    // Only the boolean false switches recording off. An absent value, or the text "false", leaves
    // it on.
    for (const char* on : {"null", "{}", R"({"recordingEnabled": "false"})", R"({"recordingEnabled": true})"})
        EXPECT_TRUE(recording_enabled_setting(parsed(on))) << on;
    EXPECT_FALSE(recording_enabled_setting(parsed(R"({"recordingEnabled": false})")));
}

TEST(RecordingDefaults, APatchOfTheTriggersKeepsWhatItDoesNotName) {
    test::TemporaryFolder folder;
    Settings settings(
        folder.path() / "settings.json",
        SettingsDocument(parsed(R"({"autoTriggerConfig": {"a": 1, "b": 1, "recordingEnabled": false}})")));
    const auto patched = [&](const char* patch) {
        return update_auto_trigger_config(settings, parsed(patch)).value().to_text();
    };
    // "yes" is no boolean, so the stored false stays. Taking the default instead would switch
    // recording on unasked.
    EXPECT_EQ(patched(R"({"b": 2, "recordingEnabled": "yes"})"), R"({"a":1,"b":2,"recordingEnabled":false})");
    // b is still 2, so each patch builds on the result of the one before.
    EXPECT_EQ(patched(R"({"recordingEnabled": true})"), R"({"a":1,"b":2,"recordingEnabled":true})");
    EXPECT_EQ(settings.document()["autoTriggerConfig"]["recordingEnabled"].as_bool(), true);
}

TEST(RecordingDefaults, ASetupIsSavedWholeOrNotAtAll) {
    test::TemporaryFolder folder;
    Settings settings(folder.path() / "settings.json",
                      SettingsDocument(parsed(R"({"activeShortcuts": {"toggle": "End"}})")));

    struct Case {
        const char* name;
        std::string patch;
        const char* error;
    };
    std::string too_many = "{";
    for (int i = 0; i < 17; ++i) too_many += (i ? ", \"" : "\"") + std::to_string(i) + "\": \"\"";
    // The 65 spaces would trim to nothing, so the length counts before trimming; so does the
    // leading tab. U+0085 is a control character beyond ASCII, two bytes in UTF-8, which a test
    // for bytes below 0x20 would miss. The collision shows only once the patch is merged with the
    // stored toggle.
    const Case refused[] = {
        {"too many", too_many + "}", "recording_shortcut_patch_invalid"},
        {"unknown action", R"({"tabHold": "F1"})", "recording_shortcut_patch_invalid"},
        {"65 bytes", R"({"toggle": ")" + std::string(65, ' ') + "\"}", "recording_shortcut_patch_invalid"},
        {"control character", R"({"toggle": "\tF1"})", "recording_shortcut_patch_invalid"},
        {"later control character", R"({"toggle": "F1\u0085"})", "recording_shortcut_patch_invalid"},
        {"collision", R"({"refresh": "End"})",
         R"(shortcut_registry_invalid:{"schemaVersion":"tarnivel_shortcut_conflict_report_v1","valid":false,)"
         R"("conflicts":[{"combo":"End","shortcutIds":["refresh","toggle"]}],"invalidShortcutIds":[]})"},
    };
    const Json before = settings.document().to_json();
    for (const Case& c : refused) {
        // Preferences and switch are valid in each refused setup. Had either been written before
        // the shortcuts were checked, the comparison with the earlier document would show it.
        const auto saved =
            commit_recording_setup(settings, {.preferences = 1, .enabled = false, .shortcuts_patch = parsed(c.patch)});
        ASSERT_FALSE(saved) << c.name;
        EXPECT_EQ(saved.error().text(), c.error) << c.name;
        EXPECT_EQ(settings.document().to_json(), before) << c.name;
    }

    // The 64 spaces are just within the limit and are stored as an empty text, while " F5 " loses
    // its spaces.
    const Json patch = parsed(R"({"refresh": " F5 ", "modeNext": ")" + std::string(64, ' ') + "\"}");
    const auto saved = commit_recording_setup(settings, {.preferences = 1, .enabled = false, .shortcuts_patch = patch});
    // The answer is the merged set of shortcuts, with the stored toggle, and not just the patch.
    EXPECT_EQ(saved.value().to_text(), R"({"modeNext":"","refresh":"F5","toggle":"End"})");
    EXPECT_EQ(
        settings.document().to_json().to_text(),
        R"({"activeShortcuts":{"modeNext":"","refresh":"F5","toggle":"End"},"autoTriggerConfig":{"recordingEnabled":false},"recordingPreferences":1})");
    // Without a shortcut patch there are no shortcuts to report, so the answer is null although
    // the commit succeeds.
    EXPECT_TRUE(commit_recording_setup(settings, {.preferences = 2}).value().is_null());
}

}
}
