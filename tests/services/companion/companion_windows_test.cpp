/*
 * Takes the figure's window through its life: opening for the signed-in user, moving, changing
 * between the small and the large form, hiding, and returning in a later run. The scripted desktop
 * stands for the screen, the settings and window memories for what outlasts a run, and the store
 * for what the rest of the program reads. Many tests call back into the windows from the middle of
 * a desktop step, because changes that overlap must not leave these out of step. A run is ended by
 * clearing the desktop's windows.
 */
#include "services/companion/companion_windows.hpp"
#include <gmock/gmock.h>
#include "services/companion/habits.hpp"
#include "services/companion/scripted_companion_desktop.hpp"
#include "services/settings/settings_file.hpp"
#include "support/full_disk.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::companion {
namespace {

using testing::Contains;
using testing::IsEmpty;
using testing::Not;

const Monitors two_monitors{{.bounds = {0, 0, 1920, 1080}, .primary = true}, {.bounds = {1920, 0, 1920, 1080}}};
// Two forms in one corner: both end at 1902, 1022, so changing the form there and back leads to
// the same place.
constexpr LogicalRect small_corner{1838, 958, 64, 64}, large_corner{1602, 562, 300, 460};

// The callbacks read the members at each call, so a test can sign a user out or let the program be
// starting at any moment. Panels are declared before the windows, which refer to them.
class CompanionWindowsTest : public testing::Test {
protected:
    Json open(std::string_view persona = {}) { return windows.open(persona).value(); }
    std::string reason(const Json& answer) { return std::string(answer["reason"].as_text().value_or("")); }
    LogicalRect place() { return desktop.at(pet).rect; }
    Json record(std::string_view pointer) { return store.to_json().at_pointer(pointer); }

    // The other switches have no value here, so that the surroundings in which the tests run don't
    // decide their result. A test that needs one sets it for its own scope.
    test::Variable on{"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"},
        also_on{"TARNIVEL_COMPANION_DESKTOP_PET_WINDOW_ENABLED", std::nullopt},
        chosen_persona{"TARNIVEL_COMPANION_NATIVE_WINDOW_PERSONA", std::nullopt},
        region_gate{"TARNIVEL_COMPANION_REGION_HIT_TEST_ENABLED", std::nullopt},
        click_gate{"TARNIVEL_COMPANION_CLICK_THROUGH_ENABLED", std::nullopt},
        other_click_gate{"TARNIVEL_COMPANION_HIT_TEST_ENABLED", std::nullopt};
    test::TemporaryFolder folder;
    ManualClock clock;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    // The memories share this pool, so one running task can be theirs when a test counts.
    TaskPool tasks{clock};
    overlays::WindowMemoryStore memories{settings, tasks};
    ScriptedCompanionDesktop desktop;
    RuntimeStore store{clock};
    bool starting = false;
    std::optional<std::string> user = "Lena";
    PanelWindows panels{{.desktop = desktop, .store = store, .memories = memories, .tasks = tasks}};
    CompanionWindows windows{{.desktop = desktop,
                              .store = store,
                              .memories = memories,
                              .settings = settings,
                              .tasks = tasks,
                              .panels = panels,
                              .has_appeared = [](std::string_view) {},
                              .is_launcher_active = [this] { return starting; },
                              .sync_tray_menu = [] {},
                              .withdraw_draft_summary = [] {},
                              .signed_in_user = [this] { return user; }}};
};

TEST_F(CompanionWindowsTest, OpenForWhoIsSignedInOnceTheProgramHasStarted) {
    starting = true;
    EXPECT_EQ(reason(open()), "startup_in_progress");
    starting = false;
    user.reset();
    EXPECT_EQ(reason(open()), "auth_required");
    EXPECT_EQ(reason(windows.reset().value()), "auth_required");
    {
        const test::Variable off("TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "0");
        // Still nobody is signed in, so this answer shows that the switch is looked at before the
        // user.
        EXPECT_EQ(reason(open()), "flag_disabled");
        EXPECT_FALSE(windows.tray_flags().available);
    }
    EXPECT_THAT(desktop.windows, IsEmpty());
}

TEST_F(CompanionWindowsTest, FirstComeSmallIntoTheCorner) {
    const test::Variable sharp("TARNIVEL_COMPANION_NATIVE_WINDOW_PERSONA", " Sharp ");
    // An unknown persona becomes didi. The variable doesn't step in, since a persona was asked
    // for.
    const Json opened = open("nobody");
    EXPECT_EQ(opened["persona"], Json("didi"));
    EXPECT_EQ(opened["bounds"], overlays::rect_json(small_corner));
    EXPECT_EQ(place(), small_corner);
    EXPECT_TRUE(desktop.at(pet).visible);
    EXPECT_FALSE(desktop.at(pet).takes_focus);
    // The place of the large form is remembered from the start, so that the first change of form
    // has somewhere to go.
    EXPECT_EQ(memories.cached_window_memory("companion-pet-expanded-v1"), large_corner);
    EXPECT_EQ(record("/windowShell/visible"), Json(true));
    EXPECT_EQ(record("/session/phase"), Json("idle"));
    EXPECT_EQ(record("/session/personaSlot"), Json("didi"));
}

TEST_F(CompanionWindowsTest, StayOnTheirMonitorAndAreResetToTheFirst) {
    desktop.screens = two_monitors;
    // What is remembered has the size of the large form, but the figure opens small. It keeps the
    // corner at 3700, 960 and so starts at 3636, 896.
    memories.remember_window_geometry(pet, {3400, 500, 300, 460});
    open();
    EXPECT_EQ(place(), (LogicalRect{3636, 896, 64, 64}));
    EXPECT_EQ(windows.reset().value()["reset"], Json(true));
    EXPECT_EQ(place(), small_corner);
}

TEST_F(CompanionWindowsTest, ComeBackWhereTheyWere) {
    open();
    desktop.at(pet).rect = {500, 500, 64, 64};
    desktop.at(pet).moved();
    EXPECT_EQ(memories.cached_window_memory(pet), (LogicalRect{500, 500, 64, 64}));
    // Moving the small figure takes the large one along: 564 - 300 = 264 and 564 - 460 = 104.
    EXPECT_EQ(memories.cached_window_memory("companion-pet-expanded-v1"), (LogicalRect{264, 104, 300, 460}));

    EXPECT_EQ(windows.hide().value()["closed"], Json(true));
    // Hiding it again is no error and gives the same answer.
    EXPECT_EQ(windows.hide().value()["closed"], Json(true));
    EXPECT_EQ(record("/session/phase"), Json("suspended"));
    EXPECT_THAT(desktop.events, Contains(std::pair<std::string, Json>("pet companion-native-hidden", {})))
        << "so that its page forgets to listen";
    const Json again = open("didi");
    EXPECT_EQ(again["reused"], Json(true));
    EXPECT_EQ(place(), (LogicalRect{500, 500, 64, 64}));
    EXPECT_THAT(desktop.events, Contains(std::pair<std::string, Json>("pet companion-native-persona",
                                                                      parsed(R"({"persona":"didi"})"))));
    // Without a persona the window keeps the one it has, and its page isn't told anything new.
    EXPECT_EQ(open()["personaSynced"], Json(false));
    EXPECT_EQ(record("/session/personaSlot"), Json("didi"));
}

// The next start of the program
class NextRun : public CompanionWindowsTest {
protected:
    // What the player did is in the settings.
    void begin_again() {
        windows.come_back();
        ASSERT_TRUE(test::eventually([&] { return tasks.running().size() == 1; })) << "but for the memories";
    }
    bool is_there() { return desktop.visibility(pet) == CompanionDesktop::Visibility::visible; }
    // Only the windows go. The store lives on, so a test that depends on a fresh one has to put it
    // back itself.
    void end_program() { desktop.windows.clear(); }

    const test::Variable auto_open{"TARNIVEL_COMPANION_NATIVE_WINDOW_AUTO_OPEN", std::nullopt},
        other_auto_open{"TARNIVEL_COMPANION_DESKTOP_PET_WINDOW_AUTO_OPEN", std::nullopt};
};

TEST_F(NextRun, FindsTheCompanionAsThePlayerLeftIt) {
    begin_again();
    EXPECT_FALSE(is_there()) << "he has never wanted it";
    open("didi");
    windows.set_presentation("full", "");
    end_program();
    // The store still has the large form from before. Made compact, it can't be the source of the
    // large figure that comes back below.
    store_anchor_presentation(store, AnchorPresentationMode::compact, {}, "a new run");
    begin_again();
    ASSERT_TRUE(is_there());
    EXPECT_EQ(desktop.at(pet).persona, "didi");
    EXPECT_EQ(place(), large_corner);

    // Hiding the figure because of another user is not the player's wish, so it returns. Closing
    // it with hide is, and that is remembered.
    windows.hide_from_other_user();
    begin_again();
    EXPECT_TRUE(is_there()) << "he has signed in again";
    windows.hide().value();
    end_program();
    begin_again();
    EXPECT_FALSE(is_there()) << "he has closed it";
}

TEST_F(NextRun, KnowsWhatHeChangedOnAFullDisk) {
    {
        // Nothing can be written in this scope. Both changes have to be kept in memory and reach
        // the file with the next setting that is saved, which the second reading of the file
        // proves.
        const test::FullDisk full;
        open("didi");
        change_habits(settings, [](Habits& habits) { habits.is_quiet = true; });
    }
    ASSERT_TRUE(settings.commit_setting_value("other", true)) << "there is room again";
    const settings::Settings next(settings.path(), settings::read_settings_file(settings.path()).value().document);
    EXPECT_EQ(read_habits(next), (Habits{.is_open = true, .persona = "didi", .is_quiet = true}));
}

TEST_F(NextRun, DoesWhatTheEnvironmentSays) {
    const auto comes = [&](const char* value) {
        const test::Variable told("TARNIVEL_COMPANION_NATIVE_WINDOW_AUTO_OPEN", value);
        // The window goes first, so that the answer depends on the return alone and not on a
        // figure left over from the call before.
        end_program();
        begin_again();
        return is_there();
    };
    EXPECT_TRUE(comes("1"));
    // Now the player wants the figure, and the variable still keeps it away.
    open();
    EXPECT_FALSE(comes("0"));
}

TEST_F(CompanionWindowsTest, StandInTheSameCornerOfAnotherScreen) {
    open();
    desktop.at(pet).rect = {1838, 18, 64, 64};
    desktop.at(pet).moved();
    desktop.screens = {{.bounds = {0, 0, 1366, 768}, .primary = true}};
    windows.follow_monitors();
    // The distance from the edges changes with the screen: 18 becomes 13 on the smaller one (1366
    // - 1289 - 64) and 25 on the larger one (2560 - 2471 - 64).
    EXPECT_EQ(place(), (LogicalRect{1289, 13, 64, 64}));
    desktop.screens = {{.bounds = {0, 0, 2560, 1440}, .primary = true}};
    desktop.windows.clear();
    open();
    EXPECT_EQ(place(), (LogicalRect{2471, 25, 64, 64}));
    // Following the monitors once more changes nothing. Otherwise rounding could carry the figure
    // a little further each time.
    windows.follow_monitors();
    EXPECT_EQ(place(), (LogicalRect{2471, 25, 64, 64}));
}

TEST_F(CompanionWindowsTest, WaitWhereTheyAreSeenUntilTheirMonitorIsBack) {
    desktop.screens = two_monitors;
    open();
    const LogicalRect left{3000, 300, 64, 64};
    desktop.at(pet).rect = left;
    desktop.at(pet).moved();
    desktop.screens = {two_monitors.front()};
    windows.follow_monitors();
    // This move was made by the program, not by the player. If it were remembered, the place on
    // the second monitor would be lost and the figure could not return to it.
    desktop.at(pet).moved();
    EXPECT_EQ(place(), small_corner);
    desktop.windows.clear();
    open();
    EXPECT_EQ(place(), small_corner) << "in the next run, too";
    desktop.screens = two_monitors;
    windows.follow_monitors();
    EXPECT_EQ(place(), left);
}

TEST_F(CompanionWindowsTest, KeepTheirCornerWhenPagesGrow) {
    open();
    desktop.screens.front().scale = 1.5;
    // The screen is now 1280 wide in logical units, and 1838 / 1.5 + 64 is about 1289. The figure
    // is pulled back inside, and a second notification must leave it there.
    desktop.at(pet).rect = {1838 / 1.5, 958 / 1.5, 64, 64};  // it reaches beyond the screen
    desktop.at(pet).moved();
    EXPECT_EQ(place(), (LogicalRect{1204, 604, 64, 64}));
    desktop.at(pet).moved();
    windows.follow_monitors();
    EXPECT_EQ(place(), (LogicalRect{1204, 604, 64, 64}));
    desktop.screens.front().scale = 1;
    desktop.at(pet).rect = {1204 * 1.5, 604 * 1.5, 64, 64};
    windows.follow_monitors();
    // The way back comes from the remembered corner. Multiplying the corrected place by 1.5 would
    // give 1806 instead of 1838.
    EXPECT_EQ(place(), small_corner);
}

TEST_F(CompanionWindowsTest, HaveTwoForms) {
    EXPECT_EQ(reason(windows.set_presentation("full", "")), "not_open");
    open();
    EXPECT_EQ(reason(windows.set_presentation("tiny", "")), "invalid_anchor_presentation_mode");

    const Json large = windows.set_presentation(" Expanded ", "  ");
    // A blank reason is replaced by a usual one, and the mode is trimmed and read without regard
    // to case.
    EXPECT_EQ(reason(large), "renderer_anchor_presentation");
    EXPECT_EQ(large["changed"], Json(true));
    EXPECT_EQ(place(), large_corner);
    EXPECT_TRUE(desktop.at(pet).takes_focus);
    // Several names mean the large form. Asking for it by another one changes nothing, and the
    // record uses the name "character".
    EXPECT_EQ(windows.set_presentation("character", "")["changed"], Json(false));

    EXPECT_EQ(windows.set_presentation("status-orbit", "")["previousMode"], Json("character"));
    EXPECT_EQ(place(), small_corner);
    EXPECT_EQ(memories.cached_window_memory("companion-pet-expanded-v1"), large_corner);
}

TEST_F(CompanionWindowsTest, AFailedStepLeavesTheFormAsItWas) {
    open();
    for (const char* step : {"unlimit pet", "move pet", "resize pet", "limit pet", "focusable pet"}) {
        // Refused once, so that the rollback can use the same step. Place, least size and recorded
        // mode all have to be those of the small form again.
        desktop.failing = step;
        desktop.failures = 1;
        const Json answer = windows.set_presentation("full", "");
        EXPECT_EQ(reason(answer), "native_anchor_transition_failed") << step;
        EXPECT_EQ(answer["rolledBack"], Json(true)) << step;
        EXPECT_EQ(place(), small_corner) << step;
        EXPECT_EQ(desktop.at(pet).least, small_figure) << step;
        EXPECT_EQ(record("/windowShell/anchorPresentation/mode"), Json("compact")) << step;
    }
}

TEST_F(CompanionWindowsTest, AFigureThatCannotBeShownIsGoneAgain) {
    for (const char* step : {"mouse pet", "resize pet", "show pet"}) {
        // Refused for good. A window that was created but couldn't be prepared or shown is
        // removed, so that the next opening starts afresh.
        desktop.failing = step;
        EXPECT_FALSE(windows.open()) << step;
        EXPECT_THAT(desktop.windows, IsEmpty()) << step;
        EXPECT_EQ(record("/windowShell/visible"), Json(false)) << step;
    }
    desktop.failing.clear();
    open();
}

TEST_F(CompanionWindowsTest, AreThereOnceHoweverManyOpenThem) {
    bool is_first = true;
    desktop.meanwhile = [&](std::string_view step) {
        // Opens a second time while the first is creating its window. The flag is cleared
        // beforehand, or the inner call would start another one at its own creation. The outer
        // call then finds the window and uses it.
        if (step == "create" && std::exchange(is_first, false)) open();
    };
    EXPECT_EQ(open()["reused"], Json(true));
    EXPECT_TRUE(desktop.at(pet).visible);
}

TEST_F(CompanionWindowsTest, OneChangeAtATime) {
    open();
    std::string meanwhile;
    desktop.meanwhile = [&](std::string_view step) {
        if (step != "resize pet") return;
        // Both are refused while the form is changing. The notification comes with the window half
        // changed, and its rectangle must not be remembered.
        meanwhile = reason(windows.set_presentation("compact", "")) + " " + reason(windows.reset().value());
        desktop.at(pet).moved();
    };
    // A place that fits nothing else here, so the last check shows that the finished change has
    // written the new one.
    memories.remember_window_geometry(pet, {1, 2, 64, 64});
    windows.set_presentation("full", "");
    EXPECT_EQ(meanwhile, "anchor_presentation_transition_in_progress anchor_presentation_transition_in_progress");
    EXPECT_EQ(place(), large_corner);
    EXPECT_EQ(memories.cached_window_memory(pet), large_corner);
}

TEST_F(CompanionWindowsTest, LeaveWithTheirUser) {
    desktop.meanwhile = [&](std::string_view step) {
        // The user changes after the checks at the beginning. The opening has to compare again
        // once the figure is shown, and then hides it.
        if (step == "show pet") user = "Ada";
    };
    EXPECT_EQ(reason(open()), "auth_changed");
    EXPECT_FALSE(desktop.at(pet).visible);
    EXPECT_EQ(record("/windowShell/visible"), Json(false));

    desktop.meanwhile = {};
    open();
    windows.hide_from_other_user();
    EXPECT_FALSE(desktop.at(pet).visible);
}

TEST_F(CompanionWindowsTest, HideThePanelsFirst) {
    EXPECT_EQ(reason(windows.hide().value()), "not_open");
    open();
    for (const char* label : {"companion-input", "companion-menu", "companion-reply"})
        desktop.windows[label].visible = true;
    // The panels go before the figure. If one stays, the figure stays too, so that no panel is
    // left alone on the screen; those already hidden remain hidden.
    desktop.failing = "hide reply";
    EXPECT_FALSE(windows.hide());
    EXPECT_FALSE(desktop.at("companion-menu").visible);
    EXPECT_TRUE(desktop.at(pet).visible);
    const Json surfaces = record("/windowShell/surfaces");
    const auto last_reason = [&](std::string_view key) {
        for (const Json& surface : surfaces.items())
            if (surface["key"] == Json(key)) return surface["lastReason"];
        return Json();
    };
    EXPECT_EQ(last_reason("menu_panel"), Json("native_window_hidden"));
    EXPECT_EQ(last_reason("reply_panel"), Json("native_window_reply_panel_hide_failed"));
}

TEST_F(CompanionWindowsTest, TakeTheMouseAsTheEnvironmentAllows) {
    const AnchorPointer& pointer = windows.pointer();
    const auto wish = [&](bool through, bool regions) { return pointer.set_policy({through, regions}).value(); };
    // No window is open yet, and still the missing switch is what the answer names: the switches
    // are checked first.
    EXPECT_EQ(wish(true, true)["requiredFlag"], Json("TARNIVEL_COMPANION_CLICK_THROUGH_ENABLED"));
    // Either of two variables allows clicks to pass through. The answer names the one that did,
    // here the second.
    const test::Variable click("TARNIVEL_COMPANION_HIT_TEST_ENABLED", "yes"),
        regions("TARNIVEL_COMPANION_REGION_HIT_TEST_ENABLED", "1");
    EXPECT_EQ(reason(wish(true, false)), "not_open");
    open();
    const Json answer = wish(true, true);
    EXPECT_EQ(answer["clickThroughGate"], Json("TARNIVEL_COMPANION_HIT_TEST_ENABLED"));
    EXPECT_EQ(windows.complete(answer)["hitTestMode"], Json("region-rect-gated"));
    EXPECT_EQ(record("/windowShell/clickThrough"), Json(true));
    EXPECT_EQ(windows.complete(wish(false, false))["hitTestMode"], Json("interactive"));
}

// Its page tells again where it shows something only when it has changed that.
TEST_F(CompanionWindowsTest, KnowTheirRegionsUntilTheyAreOfAnotherSize) {
    open();
    const Json regions =
        parsed(R"({"regions": [{"id": "a", "kind": "b", "x": 0, "y": 0, "width": 60, "height": 60}]})");
    windows.pointer().update_regions(regions).value();
    // A reset moves the figure but keeps its size, so the regions told by the page still fit.
    windows.reset().value();
    EXPECT_TRUE(desktop.at(pet).seen);
    windows.set_presentation("full", "");
    EXPECT_FALSE(desktop.at(pet).seen) << "all of it, until the page has drawn the other figure";
}

TEST_F(CompanionWindowsTest, MoveInSmallSteps) {
    EXPECT_EQ(reason(windows.pointer().move_by(1, 1).value()), "not_open");
    open();
    struct Case {
        double x, y;
        const char* expected;
    };
    constexpr double nothing = std::numeric_limits<double>::quiet_NaN();
    // A step is limited to 220 and rounded, with halves going away from zero. What is not a number
    // counts as no movement.
    const Case cases[] = {
        {-500.4, -0.4, R"({"deltaX":-220,"deltaY":0,"label":"companion-pet","moved":true,"success":true})"},
        {2.5, -2.5, R"({"deltaX":3,"deltaY":-3,"label":"companion-pet","moved":true,"success":true})"},
        {nothing, 0, R"({"deltaX":0,"deltaY":0,"label":"companion-pet","moved":false,"success":true})"},
    };
    for (const Case& c : cases) EXPECT_EQ(windows.pointer().move_by(c.x, c.y).value().to_text(), c.expected);
    // The steps add up: 1838 - 220 + 3 = 1621 and 958 - 3 = 955.
    EXPECT_EQ(place(), (LogicalRect{1621, 955, 64, 64}));
}

}
}
