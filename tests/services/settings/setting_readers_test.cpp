/*
 * Checks the readers that turn stored settings into complete values. A case builds a Settings from
 * a JSON text, calls a reader or setter and compares the JSON that comes back; payload objects are
 * checked on their own. The reader cases stay in memory, while the overlay and locale tests use a
 * temporary folder because they change settings.
 */
#include "services/settings/setting_readers.hpp"
#include <gmock/gmock.h>
#include "services/settings/client_locale.hpp"
#include "services/settings/overlay_toggles.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

Settings with(std::string_view document) { return Settings("/nowhere", SettingsDocument(parsed(document))); }

TEST(SettingReaders, GiveCompleteValuesWhateverIsStored) {
    struct Case {
        const char* name;
        const char* document;
        Json (*read)(const Settings&);
        const char* expected;
    };
    // In the reminder case the stored list supply, flash, flash, other, 1 comes back as flash,
    // supply: doubles, unknown names and non-texts go, and the order isn't the stored one. "Quiet"
    // and "no" aren't accepted there, so defaults return. Among the shortcuts an empty text stays
    // empty, while the number 5 gives way to Alt+X.
    const Case cases[] = {
        {"empty visuals fall back to the older ones", R"({"activeVisualConfig":{},"visuals":{"volume":20}})",
         resolve_visual_config, R"({"coachVoiceEnabled":true,"mayhemCompanionVoiceAvailable":false,"volume":20})"},
        {"what is there isn't judged, what is computed isn't believed",
         R"({"activeVisualConfig":{"volume":"loud","mayhemCompanionVoiceAvailable":false},
             "aiFeaturePolicy":{"mayhemCompanionV2":true}})",
         resolve_visual_config, R"({"coachVoiceEnabled":true,"mayhemCompanionVoiceAvailable":true,"volume":"loud"})"},
        {"reminders by default", "{}", read_reminder_preferences,
         R"({"disabledSystemReminders":[],"laneRecallLightEnabled":true,"reminderDensity":"standard",
             "reminderLightEnabled":true,"reminderMultiEnabled":true})"},
        {"reminders in their order, unknown ones dropped",
         R"({"disabledSystemReminders":["supply","flash","flash","other",1],"laneRecallLightEnabled":false,
             "reminderDensity":"Quiet","reminderLightEnabled":"no","reminderMultiEnabled":false})",
         read_reminder_preferences,
         R"({"disabledSystemReminders":["flash","supply"],"laneRecallLightEnabled":false,"reminderDensity":"standard",
             "reminderLightEnabled":true,"reminderMultiEnabled":false})"},
        {"late shortcuts give way to what the player has put there",
         R"({"activeShortcuts":{"tabWin":true,"expandCard":"Alt+Z","refresh":"space+ctrl","mayhemConfirmRight":"",
             "mayhemConfirmMiddle":5}})",
         read_shortcut_settings,
         R"({"mayhemConfirmLeft":"Alt+Z","mayhemConfirmMiddle":"Alt+X","mayhemConfirmRight":"","refresh":"space+ctrl",
             "skipCoachVoiceLine":""})"},
        {"no object", R"({"autoTriggerConfig":[1]})", read_auto_trigger_config, "{}"},
    };
    // The expected text is parsed and printed again, so line breaks and indentation in the table
    // don't count.
    for (const Case& c : cases) EXPECT_EQ(c.read(with(c.document)).to_text(), parsed(c.expected).to_text()) << c.name;
}

TEST(SettingReaders, TakeObjectsAsPayload) {
    // Null counts as an empty payload; the other non-objects below give an error naming their
    // kind.
    EXPECT_EQ(payload_object(nullptr), Json::object());
    EXPECT_EQ(payload_object(parsed(R"({"a":1})")), parsed(R"({"a":1})"));
    // The first entry spells out std::pair because the list's element type is deduced from it; a
    // bare braced entry gives none.
    for (const auto& [text, kind] :
         {std::pair("true", "bool"), {"1.5", "number"}, {"\"x\"", "string"}, {"[]", "array"}})
        EXPECT_EQ(payload_object(parsed(text)).error().text(), std::string("expected object payload, got ") + kind);
}

TEST(OverlayToggles, KeepWhatThisVersionDoesNotKnow) {
    const test::TemporaryFolder folder;
    Settings settings(folder.path() / "s.json",
                      SettingsDocument(parsed(R"({"overlayToggles":{"lane":false,"bp":"no","later":7}})")));
    // A value that is no bool, such as "no" for bp, reads as the toggle's default, here true.
    const Json read = read_overlay_toggles(settings);
    EXPECT_EQ(read.size(), 12u);
    EXPECT_EQ(read["lane"], Json(false));
    EXPECT_EQ(read["bp"], Json(true));
    EXPECT_EQ(read["draftBpStandalone"], Json(false));

    // An unknown name gives null instead of an error and isn't stored: the next change still
    // carries later as 7, not true.
    EXPECT_TRUE(set_overlay_toggle(settings, "later", true)->is_null());
    const Json changed = set_overlay_toggle(settings, "minimap", false).value();
    EXPECT_EQ(changed["later"], Json(7));
    EXPECT_EQ(changed["minimap"], Json(false));
    EXPECT_EQ(*settings.read_setting_value("overlayToggles"), changed);
    EXPECT_EQ(standalone_draft_panel("draftTeamStandalone"), 3);
    EXPECT_EQ(standalone_draft_panel("bp"), std::nullopt);
}

TEST(ClientLocale, IsTheSystemsUntilThePlayerChooses) {
    struct Case {
        const char *language, *stored, *payload;
    };
    // The region doesn't matter here: en_GB gives en-US and zh_TW gives zh-CN. C names no
    // language, so zh-CN is reported with configured false. A stored choice beats the system's
    // language.
    const Case cases[] = {
        {"en_GB.UTF-8", "{}", R"({"configured":true,"locale":"en-US"})"},
        {"zh_TW.UTF-8", "{}", R"({"configured":true,"locale":"zh-CN"})"},
        {"C.UTF-8", "{}", R"({"configured":false,"locale":"zh-CN"})"},
        {"en_US.UTF-8", R"({"clientLocale":"zh-CN"})", R"({"configured":true,"locale":"zh-CN"})"},
    };
    for (const Case& c : cases) {
        const test::TemporaryFolder folder;
        const test::Variable language("LC_ALL", c.language);
        Settings settings(folder.path() / "settings.json", SettingsDocument(parsed(c.stored)));
        adopt_system_locale(settings);
        EXPECT_EQ(client_locale_payload(settings).to_text(), c.payload) << c.language;
    }
}

}
}
