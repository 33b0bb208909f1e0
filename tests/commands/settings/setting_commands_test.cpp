/*
 * Sends the settings page's commands, and the messages of local clients, through the same stored
 * settings and compares the answers, the events and what is kept. Commands repair or drop odd
 * values in most of these settings, but reminder preferences are refused as a whole if one part is
 * bad. Messages from clients pass a stricter filter, which is checked on the stored document and
 * not on an answer.
 */
#include "commands/settings/setting_commands.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/library/stored_library.hpp"
#include "commands/settings/reminder_preferences.hpp"
#include "services/bridge/draft_choices.hpp"
#include "support/commands/command_test.hpp"

namespace tarnivel::commands {
namespace {

struct SettingCommands : test::CommandTest {
    settings::VisualSettings visuals{settings};
    settings::ShortcutSettings shortcuts{settings};

    SettingCommands() {
        add_setting_commands(registry, {context, visuals, shortcuts});
        add_reminder_preference_commands(registry, context);
    }
};

TEST_F(SettingCommands, AnswerThePageAndTellAllWindows) {
    struct Case {
        const char* command;
        const char* arguments;
        const char* answer;
        std::vector<std::string> events;
    };
    // The cases share one settings store and run in this order. The volume 7 of the first is what
    // the later visuals cases find, and tabWin survives into the update that does not mention it.
    // In that update "no" is not a boolean, so recordingEnabled stays false while tabPlan is
    // added. An unknown coach mode such as "loud" becomes "smart". Saving visuals tells nobody;
    // updating them does, even with a null payload.
    const Case cases[] = {
        {"settings_save_visuals",
         R"({"payload":{"volume":7}})",
         R"({"mayhemCompanionVoiceAvailable":false,"volume":7})",
         {}},
        {"settings_update_visuals",
         R"({"payload":null})",
         R"({"mayhemCompanionVoiceAvailable":false,"volume":7})",
         {R"(update-visuals {"mayhemCompanionVoiceAvailable":false,"volume":7})"}},
        {"settings_get_visuals",
         "{}",
         R"({"coachVoiceEnabled":true,"mayhemCompanionVoiceAvailable":false,"volume":7})",
         {}},
        {"settings_update_visuals", R"({"payload":[]})", "expected object payload, got array", {}},
        {"settings_save_auto_config",
         R"({"payload":{"recordingEnabled":false,"tabWin":true}})",
         R"({"recordingEnabled":false,"tabWin":true})",
         {R"(auto-config-updated {"recordingEnabled":false,"tabWin":true})"}},
        {"settings_update_auto_config",
         R"({"payload":{"recordingEnabled":"no","tabPlan":1}})",
         R"({"recordingEnabled":false,"tabPlan":1,"tabWin":true})",
         {R"(auto-config-updated {"recordingEnabled":false,"tabPlan":1,"tabWin":true})"}},
        {"settings_get_auto_config", "{}", R"({"recordingEnabled":false,"tabPlan":1,"tabWin":true})", {}},
        {"settings_save_coach_mode",
         R"({"payload":{"mode":"loud"}})",
         R"({"config":{"mode":"smart"},"success":true})",
         {R"(coach-mode-update {"mode":"smart"})"}},
        {"settings_get_coach_mode", "{}", R"({"mode":"smart"})", {}},
        {"settings_set_style_preference",
         R"({"style":" Team "})",
         R"({"style":"Team","success":true})",
         {R"(set-style-preference "Team")"}},
        {"overlay_set_toggle", R"({"id":"unknown","enabled":true})", "null", {"overlay-toggles-updated null"}},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(call(c.command, c.arguments), c.answer) << c.command;
        // take_events also empties the list, so each case sees its own events only.
        EXPECT_EQ(take_events(), c.events) << c.command;
    }
    // The page and the windows got "Team", with the spaces trimmed but the capital kept. The draft
    // state holds the same choice in lower case.
    EXPECT_EQ(state.area<bridge::DraftChoices>().lock()->style_preference, "team");
}

TEST_F(SettingCommands, LeaveADraftPanelItsOwnSwitchAlone) {
    struct Case {
        const char* window;
        const char* id;
        const char* answer;
    };
    // From the draft panel's window any other id is refused for being another switch. Its own id
    // passes that check and then fails because the panel is not visible, the same answer the main
    // overlay gets.
    const Case cases[] = {{"overlay-draft-team", "bp", "draft_panel_toggle_only"},
                          {"overlay-draft-team", "draftBpStandalone", "draft_panel_toggle_only"},
                          {"overlay-draft-team", "draftTeamStandalone", "draft_team_not_visible"},
                          {"overlay-main", "draftTeamStandalone", "draft_team_not_visible"}};
    for (const Case& c : cases)
        EXPECT_EQ(call("overlay_set_toggle", fmt::format(R"({{"id":"{}","enabled":true}})", c.id), c.window), c.answer)
            << c.window << " " << c.id;
    EXPECT_TRUE(take_events().empty());
    // Without a window argument the call comes from the test's default caller, which may set this
    // switch although the panel is not visible. The stored toggles then show it on.
    call("overlay_set_toggle", R"({"id":"draftTeamStandalone","enabled":true})");
    EXPECT_THAT(call("overlay_get_toggles"), testing::HasSubstr(R"("draftTeamStandalone":true)"));
}

TEST_F(SettingCommands, TakeReminderPreferencesAsAWholeOrNotAtAll) {
    // The list covers a wrong type, an unknown key, a wrong spelling, a duplicate and an unknown
    // reminder. The last one pairs a good reminderMultiEnabled of false with a bad list; since the
    // value is still true in the answer expected below, the good half was not kept either.
    for (const char* bad :
         {"[]", R"({"volume":1})", R"({"reminderDensity":"Quiet"})", R"({"reminderLightEnabled":"yes"})",
          R"({"disabledSystemReminders":"flash"})", R"({"disabledSystemReminders":["flash","flash"]})",
          R"({"disabledSystemReminders":["flash",1]})",
          R"({"reminderMultiEnabled":false,"disabledSystemReminders":["x"]})"})
        EXPECT_EQ(call("settings_update_reminder_preferences", fmt::format(R"({{"payload":{}}})", bad)),
                  "invalid_reminder_preferences")
            << bad;
    // Another density needs the coach.
    EXPECT_EQ(call("settings_update_reminder_preferences",
                   R"({"payload":{"reminderDensity":"quiet","reminderMultiEnabled":false}})"),
              "runtime_unavailable");
    EXPECT_TRUE(take_events().empty());

    // The ids come back sorted, flash before supply, though they were sent the other way round.
    // Fields that were not sent are filled in, so the answer, the later read and the event all
    // carry the same full object.
    const std::string expected =
        R"({"disabledSystemReminders":["flash","supply"],"laneRecallLightEnabled":true,)"
        R"("reminderDensity":"standard","reminderLightEnabled":false,"reminderMultiEnabled":true})";
    EXPECT_EQ(call("settings_update_reminder_preferences",
                   R"({"payload":{"disabledSystemReminders":["supply","flash"],"reminderLightEnabled":false,
                       "reminderDensity":"standard"}})"),
              expected);
    EXPECT_EQ(call("settings_get_reminder_preferences"), expected);
    EXPECT_THAT(take_events(), testing::ElementsAre("reminder-preferences-updated " + expected));

    // From here on there is a reminder runtime, so the change to quiet that failed above goes
    // through. It must raise the library's execution epoch by exactly one.
    application.managed().manage(std::make_shared<coach::ReminderRuntime>());
    const auto epoch = [&] { return coach::current_reminder_library(context).value()->execution_epoch; };
    const std::uint64_t before = epoch();
    EXPECT_THAT(call("settings_update_reminder_preferences", R"({"payload":{"reminderDensity":"quiet"}})"),
                testing::HasSubstr(R"("reminderDensity":"quiet")"));
    EXPECT_EQ(epoch(), before + 1) << "every rule begins anew";
}

TEST_F(SettingCommands, TakeFromLocalClientsOnlyWhatBelongsThere) {
    bridge::InboundMessages inbound(context);
    add_setting_messages(inbound, {context, visuals, shortcuts});
    const auto send = [&](const char* type, const std::string& data) {
        inbound.handle_inbound_message(fmt::format(R"({{"type":"{}","data":{}}})", type, data),
                                       {.sender = bridge::Sender::program});
    };
    // 1 << 20 gives 1,048,576 characters. The text is put into a field of each message to show
    // that one oversized value is dropped without losing the good fields beside it.
    const std::string large(1 << 20, 'x');
    // Of this message only volume, fontSize and the scale of quest-log are kept. The list is no
    // valid switch, the surface named unknown and the note inside quest-log have no place, and the
    // 1 for coach-timers is no object. voiceInputMode is left out although its value is well
    // formed.
    send("UPDATE_VISUALS", R"({"volume":40,"fontSize":1.1,"voiceInputMode":"always","unknown":1,"mayhemOcrEngine":")" +
                               large + R"(","liveQuestionAnswersEnabled":[1],
             "overlaySurfaceVisuals":{"quest-log":{"scale":1.2,"note":"x"},"unknown":{"scale":1},"coach-timers":1}})");
    send("UPDATE_SHORTCUTS", R"({"refresh":"Ctrl+Alt+R","unknown":"Ctrl+Alt+U","toggle":")" + large + R"("})");
    send("UPDATE_AUTO_CONFIG", R"({"tabWin":false,"recordingEnabled":false,"unknown":")" + large + R"("})");
    const auto stored = [&](const char* key) { return settings.document()[key].to_text(); };
    EXPECT_EQ(stored("activeVisualConfig"),
              R"({"fontSize":1.1,"overlaySurfaceVisuals":{"quest-log":{"scale":1.2}},"volume":40})")
        << "nobody else opens the microphone";
    // The unknown action is dropped even though its key combination is as valid as the one for
    // refresh, and the oversized toggle goes with it.
    EXPECT_EQ(stored("activeShortcuts"), R"({"refresh":"Ctrl+Alt+R"})");
    EXPECT_EQ(stored("autoTriggerConfig"), R"({"recordingEnabled":false,"tabWin":false})");
}

}
}
