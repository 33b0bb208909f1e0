/*
 * Drives the panels beside the figure (text box, menu, reply and notice) against a scripted
 * desktop and a clock that moves only when a test advances it. A test asks for a panel, lets the
 * background tasks fall asleep, plays the page's answer or a loss of the keyboard, and advances
 * the clock. It then compares the windows, the events sent to the pages and the record in the
 * store, which have to agree. Most failures are made by naming a desktop step that is refused.
 */
#include "services/companion/companion_panels.hpp"
#include <gmock/gmock.h>
#include <cmath>
#include "services/companion/scripted_companion_desktop.hpp"
#include "services/companion/window_layers.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::companion {
namespace {

using testing::Contains;
using testing::IsEmpty;
using testing::Not;

// Holds everything the panels need, with the figure already visible in the corner. Members are
// built from top to bottom because the later ones refer to the earlier ones, so a new dependency
// of the panels has to be declared above them.
class CompanionPanelsTest : public testing::Test {
protected:
    // The panels are declared after the tasks and so are destroyed before them. Stopping the tasks
    // here, while all members still exist, keeps a sleeping task from waking up to panels that are
    // gone.
    ~CompanionPanelsTest() override { tasks.stop_all(); }
    CompanionPanelsTest() {
        // Both the window and the record have to say that the figure is visible, since a panel is
        // refused as soon as its figure cannot be seen.
        desktop.windows["companion-pet"] = {.rect = {1838, 958, 64, 64}, .visible = true};
        store_shell_anchor_visibility(store, true);
    }

    // Nothing, or the error
    std::string set(std::string_view key, bool visible = true, SurfacePatch patch = {},
                    std::string_view reason = "test") {
        // The request may start a task that asks for the keyboard, so the helper rests before it
        // returns. The test can then read the windows without a second thread touching them.
        const auto done = panels.visibility.set(key, visible, patch, reason);
        rest();
        return done ? "" : done.error().text();
    }
    // Searches the list of surfaces by exact key and gives a null value if there is none, so that
    // a comparison fails instead of the lookup.
    Json surface(std::string_view key) {
        const Json shell = store.to_json()["windowShell"];
        for (const Json& surface : shell["surfaces"].items())
            if (surface["key"] == Json(key)) return surface;
        return {};
    }
    std::string last_reason(std::string_view key) {
        return std::string(surface(key)["lastReason"].as_text().value_or(""));
    }
    Json focus() { return store.to_json()["windowShell"]["inputFocus"]; }
    Json layout(std::string_view name) { return store.to_json()["windowShell"][name]; }
    int told(std::string_view event) {
        return static_cast<int>(std::ranges::count(desktop.events, event, &std::pair<std::string, Json>::first));
    }
    // Goes through all events and keeps the latest match, because a page is told the same kind of
    // thing repeatedly, for instance at each attempt to get the keyboard.
    Json last_told(std::string_view event) {
        Json last;
        for (const auto& [name, value] : desktop.events)
            if (name == event) last = value;
        return last;
    }
    bool is_seen(std::string_view label) { return desktop.visibility(label) == CompanionDesktop::Visibility::visible; }
    // Until every task waits for the time to pass: windows that exist only here belong to one thread at a time.
    void rest() {
        // The number of running tasks is read anew at each try, since a task may end while this
        // waits. Equal numbers of sleepers and running tasks mean that nothing moves until the
        // clock does.
        ASSERT_TRUE(
            test::eventually([&] { return clock.wait_for_sleepers(static_cast<int>(tasks.running().size())); }));
    }
    void pass(Duration time) {
        // Advancing before the task has gone to sleep would be lost on it: it would start its wait
        // at the later time and the test would hang.
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        clock.advance(time);
    }
    // Plays the page's answer to a request for the keyboard. It takes the generation from the
    // record, so it answers the latest request; a different attempt has to be given by the caller.
    Result<Json> report(bool focused, std::uint64_t attempt = 1) {
        return panels.windows.keyboard().take_report(
            {.generation = *focus()["generation"].as_u64(), .attempt = attempt, .focused = focused, .reason = ""});
    }
    // Brings the text box to the state in which the keyboard has arrived and no task is left. The
    // attempt looks at the result after 48 ms, so 50 ms are enough to end it.
    void open_and_focus() {
        EXPECT_EQ(set("input_panel"), "");
        EXPECT_EQ(report(true).value()["success"], Json(true));
        clock.advance(50ms);
        ASSERT_TRUE(test::eventually([&] { return tasks.running().empty(); }));
    }
    void lose_keyboard(std::string_view label) {
        // The flag goes first, so that whatever is started by the notification already finds the
        // window without the keyboard.
        desktop.at(label).focused = false;
        desktop.at(label).left();
    }

    test::Variable on{"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"};
    test::TemporaryFolder folder;
    ManualClock clock;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    // The window memories get a pool of their own. Their tasks would otherwise be counted by the
    // tests that wait for the panels' tasks to sleep or to end.
    TaskPool other_tasks;
    overlays::WindowMemoryStore memories{settings, other_tasks};
    ScriptedCompanionDesktop desktop;
    RuntimeStore store{clock};
    std::string caption;
    TaskPool tasks{clock};
    // The second argument decides whether an item is the current caption. It reads the member at
    // the time of the call, so a test can change the caption later.
    CompanionPanels panels{{.desktop = desktop, .store = store, .memories = memories, .tasks = tasks},
                           [this](std::string_view item) { return item == caption; }};
};

TEST_F(CompanionPanelsTest, TheTextBoxOpensBesideTheFigureWithTheKeyboard) {
    // Key and reason are trimmed, which is why both have blanks here and the record shows them
    // without.
    EXPECT_EQ(set(" input_panel ", true, {.focusable = true}, " player_opens "), "");
    // The box ends at 1540 + 288 = 1828, ten before the figure at 1838, and is centred on it: 952
    // + 38 and 958 + 32 are both 990.
    EXPECT_EQ(desktop.at("companion-input").rect, (LogicalRect{1540, 952, 288, 76}));
    EXPECT_TRUE(is_seen("companion-input"));
    EXPECT_EQ(last_reason("input_panel"), "player_opens");
    EXPECT_EQ(layout("inputPanelLayout")["placement"], Json("left"));
    EXPECT_EQ(last_told("input companion-input-panel-placement")["reason"], Json("input_panel_created"));

    EXPECT_EQ(last_told("input companion-input-focus-request"),
              parsed(R"({"schemaVersion": "tarnivel_companion_input_focus_request_v1", "generation": 1, "attempt": 1,
                         "maxAttempts": 6, "forceForeground": false, "reason": "player_opens"})"));
    const Json answer = report(true).value();
    EXPECT_EQ(answer["success"], Json(true));
    EXPECT_EQ(answer["focusState"]["status"], Json("focused"));
    clock.advance(48ms);
    EXPECT_TRUE(test::eventually([&] { return tasks.running().empty(); }));

    panels.windows.resume_typing("again");
    rest();
    EXPECT_EQ(focus()["generation"], Json(2));
    EXPECT_EQ(set("input_panel", false), "");
    // A hidden text box must not ask for the keyboard, so the generation stays at 2. Showing it
    // again finds the old window, hence the other placement reason.
    panels.windows.resume_typing("hidden");
    EXPECT_EQ(focus()["generation"], Json(2));
    EXPECT_FALSE(is_seen("companion-input"));
    EXPECT_EQ(focus()["status"], Json("cancelled"));
    EXPECT_EQ(set("input_panel"), "");
    EXPECT_EQ(last_told("input companion-input-panel-placement")["reason"], Json("input_panel_reused"));
}

TEST_F(CompanionPanelsTest, NothingOpensBesideAFigureThatCannotBeSeen) {
    // First the figure is hidden, then its window is gone altogether. Both give the same error,
    // and the count of windows at the end shows that no panel was created before the refusal.
    for (const bool exists : {true, false}) {
        if (exists)
            desktop.at(pet).visible = false;
        else
            desktop.windows.clear();
        for (const std::string key : {"input_panel", "menu_panel", "blocking_panel"}) {
            EXPECT_EQ(set(key), fmt::format("companion_{}_visibility_failed:companion_anchor_not_open", key));
            EXPECT_EQ(last_reason(key), key + "_visibility_failed");
            EXPECT_EQ(surface(key)["visible"], Json(false));
        }
        EXPECT_EQ(desktop.windows.size(), exists ? 1u : 0u);
    }
}

TEST_F(CompanionPanelsTest, WhatCannotBeShownIsHiddenAgain) {
    struct Case {
        const char *key, *step, *error, *reason;
    };
    // The order matters. The first case needs a text box that has not been built yet, while moving
    // it, resizing the menu and hiding the menu need windows left over from the earlier cases.
    const Case cases[] = {
        {"input_panel", "create input",
         "companion_input_panel_visibility_failed:failed to build companion input panel: refused",
         "input_panel_visibility_failed"},
        {"input_panel", "show input", "companion_input_panel_show_failed:show companion input panel: refused",
         "input_panel_show_failed"},
        {"input_panel", "move input",
         "companion_input_panel_visibility_failed:reposition existing companion input panel: refused",
         "input_panel_visibility_failed"},
        {"input_panel", "top input", "companion_input_panel_layer_failed", "input_panel_layer_failed"},
        {"menu_panel", "focus menu", "companion_menu_panel_show_failed:focus companion menu panel: refused",
         "menu_panel_show_failed"},
        {"menu_panel", "resize menu",
         "companion_menu_panel_visibility_failed:resize existing companion menu panel compact open: refused",
         "menu_panel_visibility_failed"},
        {"blocking_panel", "hide menu",
         "companion_blocking_panel_interaction_hide_failed:hide menu before companion blocking panel: hide companion "
         "menu panel: refused",
         "blocking_panel_interaction_hide_failed"},
        {"blocking_panel", "show blocking",
         "companion_blocking_panel_show_failed:show companion blocking panel: refused", "blocking_panel_show_failed"},
    };
    for (const Case& c : cases) {
        const PanelWindow& panel = *find_panel(c.key);
        // Takes the panel down from the top, so that putting it there is again a step that can be
        // refused.
        if (desktop.windows.contains(panel.label)) desktop.at(panel.label).on_top = false;
        desktop.failing = c.step;
        // One refusal only: the step that fails is refused once, and hiding the panel afterwards
        // is free to succeed.
        desktop.failures = 1;
        EXPECT_EQ(set(c.key), c.error);
        EXPECT_EQ(last_reason(c.key), c.reason) << c.error;
        EXPECT_EQ(surface(c.key)["visible"], Json(false)) << c.error;
        EXPECT_FALSE(is_seen(panel.label)) << c.error;
        desktop.failing.clear();
        EXPECT_EQ(set(c.key), "") << "the next time";
        EXPECT_EQ(set(c.key, false), "");
    }
}

TEST_F(CompanionPanelsTest, WhatCannotEvenBeHiddenStaysInTheRecord) {
    ASSERT_EQ(set("menu_panel"), "");
    // No count is set here, so hiding is refused each time until the name is cleared. The second
    // request fails because of the hidden figure, and then its rollback fails as well.
    desktop.failing = "hide menu";
    EXPECT_EQ(set("menu_panel", false), "companion_menu_panel_hide_failed:hide companion menu panel: refused");
    EXPECT_EQ(last_reason("menu_panel"), "menu_panel_hide_failed");
    desktop.at(pet).visible = false;
    EXPECT_EQ(
        set("menu_panel"),
        "companion_menu_panel_visibility_failed:companion_anchor_not_open:rollback_hide_failed:hide companion menu "
        "panel: refused");
    EXPECT_EQ(last_reason("menu_panel"), "menu_panel_visibility_rollback_failed");
    // The window is still on the screen, so the record has to go on saying so. Otherwise nobody
    // would know that there is something left to hide.
    EXPECT_EQ(surface("menu_panel")["visible"], Json(true));
}

TEST_F(CompanionPanelsTest, TheNoticeStandsAlone) {
    ASSERT_EQ(set("input_panel"), "");
    ASSERT_EQ(panels.reply.present({"a", parsed(R"({"itemId": "a"})")}), "reply_panel");
    // Opening the notice takes the other panels away, drops the pending reply and ignores the wish
    // to be focusable. While it is there, the text box and the menu are refused, but hiding them
    // is still allowed.
    ASSERT_EQ(set("blocking_panel", true, {.focusable = true}), "");
    for (const char* key : {"input_panel", "menu_panel", "reply_panel"}) {
        EXPECT_EQ(surface(key)["visible"], Json(false));
        EXPECT_EQ(last_reason(key), "blocking_panel_requested");
    }
    EXPECT_EQ(surface("blocking_panel")["focusable"], Json(false));
    EXPECT_FALSE(store.pending_reply().exists());
    EXPECT_EQ(set("menu_panel"), "companion_blocking_panel_active");
    EXPECT_EQ(set("input_panel"), "companion_blocking_panel_active");
    EXPECT_EQ(set("menu_panel", false), "");
    EXPECT_EQ(set("reply_panel"), "companion_reply_panel_visibility_native_owned");

    // Keys are compared with their case. This one is no panel, so it is merely written into the
    // record, and the notice doesn't stand in its way.
    EXPECT_EQ(set("Input_Panel", true, {.layer = LayerMode::docked}), "") << "some window of somebody else";
    EXPECT_EQ(surface("Input_Panel")["layerMode"], Json("docked"));
}

TEST_F(CompanionPanelsTest, WhatThePlayerTypesLiesAboveTheGame) {
    store.change([](RuntimeRecord& record, std::uint64_t now_ms) {
        record.shell.follow_game("foreground_fullscreen", ShellState::Place::below_game, now_ms);
    });
    // Applies the layers before it looks, since the order of windows is worked out at that call
    // and not when the focus changes.
    const auto is_on_top = [&](std::string_view label) {
        apply_companion_window_layers(desktop, store, "a look at the game");
        return desktop.at(label).on_top;
    };
    ASSERT_EQ(set("input_panel"), "");
    EXPECT_FALSE(is_on_top(pet));
    EXPECT_TRUE(is_on_top("companion-input")) << "it is about to get the keyboard";
    report(true).value();
    EXPECT_TRUE(is_on_top("companion-input"));
    // Only the flag changes, without the notification, so the box loses its place on top but is
    // not sent away.
    desktop.at("companion-input").focused = false;
    EXPECT_FALSE(is_on_top("companion-input"));
}

TEST_F(CompanionPanelsTest, WhoPlaysOnStillReadsTheAnswer) {
    store.change([](RuntimeRecord& record, std::uint64_t now_ms) {
        record.shell.follow_game("foreground_fullscreen", ShellState::Place::below_game, now_ms);
    });
    open_and_focus();
    // Long past the time in which a loss of the keyboard is put down to the attempt itself. If the
    // box stays now, it is because it isn't focusable.
    clock.advance(1s);
    ASSERT_EQ(set("input_panel", true, {.focusable = false}, "player_plays_on"), "");
    EXPECT_FALSE(desktop.at("companion-input").focused) << "the game has the keyboard";
    EXPECT_TRUE(tasks.running().empty()) << "and the panel doesn't go for that";
    desktop.at("companion-input").focused = true;  // as it seems for a moment
    // Growing a text box that is being typed in asks for the keyboard again. Here it must not,
    // even though the window seems to have it.
    panels.sizes.resize_input({100, "stacked", ""}).value();
    EXPECT_TRUE(tasks.running().empty()) << "what he reads may grow";
    apply_companion_window_layers(desktop, store, "a look at the game");
    EXPECT_TRUE(desktop.at("companion-input").on_top);
    EXPECT_TRUE(is_seen("companion-input"));
    panels.windows.resume_typing("the figure was moved");
    EXPECT_TRUE(tasks.running().empty());

    ASSERT_EQ(set("input_panel", true, {.focusable = true}), "");
    EXPECT_EQ(focus()["status"], Json("recovering")) << "he asks something else";
}

TEST_F(CompanionPanelsTest, SixTimesItAsksForTheKeyboard) {
    desktop.gives_focus = false;
    ASSERT_EQ(set("input_panel"), "");
    std::string forced;
    // Each attempt waits 48 ms for its result and then pauses, longer each time. The last one has
    // no pause: 6 times 48 plus 820 makes 1108 ms until it gives up. From the fourth attempt on,
    // the request is forced.
    for (const auto pause : {80ms, 100ms, 140ms, 200ms, 300ms, 0ms}) {
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        const Json request = last_told("input companion-input-focus-request");
        forced += request["forceForeground"] == Json(true) ? "f" : "-";
        // The page says that it has the focus and the report is accepted, but the window itself
        // hasn't got it, so the attempt counts as missed.
        EXPECT_EQ(report(true, *request["attempt"].as_u64()).value()["accepted"], Json(true));
        EXPECT_EQ(focus()["lastReason"], Json("renderer_focus_native_window_missed"));
        EXPECT_EQ(report(false, 7).error().text(), "companion_input_focus_attempt_invalid");
        clock.advance(48ms);
        if (pause == 0ms) break;
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        clock.advance(pause);
    }
    EXPECT_TRUE(test::eventually([&] { return tasks.running().empty(); }));
    EXPECT_EQ(forced, "---fff");
    EXPECT_EQ(focus()["status"], Json("failed"));
    EXPECT_EQ(focus()["lastError"], Json("renderer_focus_not_acknowledged"));
    EXPECT_EQ(focus()["lastReason"], Json("input_focus_retries_exhausted"));
}

TEST_F(CompanionPanelsTest, ALaterRequestOrAHiddenPanelEndsTheEarlierOne) {
    desktop.gives_focus = false;
    ASSERT_EQ(set("input_panel"), "");
    ASSERT_EQ(set("input_panel"), "");
    // Both requests wake up. The first finds a newer generation and ends; the second goes on to
    // its pause, so one task remains.
    clock.advance(48ms);
    EXPECT_TRUE(test::eventually([&] { return tasks.running().size() == 1; }));
    rest();
    EXPECT_EQ(focus()["generation"], Json(2));
    EXPECT_EQ(focus()["status"], Json("recovering"));

    ASSERT_EQ(set("input_panel", false), "");
    clock.advance(80ms);
    EXPECT_TRUE(test::eventually([&] { return tasks.running().empty(); }));
    EXPECT_EQ(focus()["status"], Json("cancelled"));
    // One request for each generation. A third would mean that the hidden panel had gone on asking
    // after its pause.
    EXPECT_EQ(told("input companion-input-focus-request"), 2);
}

TEST_F(CompanionPanelsTest, TheTextBoxLeavesWhenThePlayerTurnsToSomethingElse) {
    open_and_focus();
    lose_keyboard("companion-input");
    EXPECT_TRUE(tasks.running().empty()) << "the attempt itself may have caused that";

    clock.advance(300ms);
    lose_keyboard("companion-input");
    EXPECT_EQ(last_told("input companion-input-blur-hide-request")["transitionDurationMs"], Json(150));
    // The box is hidden 180 ms after the loss, if the keyboard isn't back by then. One millisecond
    // before that it returns, and the task does nothing when it wakes up.
    pass(179ms);
    desktop.at("companion-input").focused = true;
    pass(1ms);
    EXPECT_TRUE(test::eventually([&] { return tasks.running().empty(); }));
    EXPECT_TRUE(is_seen("companion-input")) << "he is back";

    lose_keyboard("companion-input");
    // The new request makes the waiting task obsolete, even though the keyboard is missing again
    // when it wakes. The task that may still be running is the one asking for the keyboard.
    ASSERT_EQ(set("input_panel"), "") << "he asks for it anew";
    desktop.at("companion-input").focused = false;
    report(true).value();
    clock.advance(180ms);
    EXPECT_TRUE(test::eventually([&] { return tasks.running().size() <= 1; }));
    EXPECT_TRUE(is_seen("companion-input"));
    panels.windows.keyboard().cancel_input_focus("test");
    clock.advance(1s);
    ASSERT_TRUE(test::eventually([&] { return tasks.running().empty(); }));

    desktop.take();
    lose_keyboard("companion-input");
    lose_keyboard("companion-input");
    // Two losses leave two tasks waiting for the same moment. The first to wake hides the box, and
    // the other must not do it again.
    ASSERT_TRUE(clock.wait_for_sleepers(2));
    clock.advance(180ms);
    EXPECT_TRUE(test::eventually([&] { return tasks.running().empty(); }));
    EXPECT_EQ(std::ranges::count(desktop.done, "hide input"), 1);
    EXPECT_EQ(last_reason("input_panel"), "input_panel_blurred");
}

TEST_F(CompanionPanelsTest, SoDoesTheMenuUnlessItIsStillNeeded) {
    ASSERT_EQ(set("menu_panel"), "");
    // Loses the keyboard, lets something happen during the 120 ms of waiting and tells whether the
    // menu has gone. Waiting for the sleeper first makes sure that it happens after the task
    // began.
    const auto leave = [&](auto meanwhile) {
        lose_keyboard("companion-menu");
        EXPECT_TRUE(clock.wait_for_sleepers(1));
        meanwhile();
        clock.advance(120ms);
        EXPECT_TRUE(test::eventually([&] { return tasks.running().empty(); }));
        return !is_seen("companion-menu");
    };
    EXPECT_FALSE(leave([&] { desktop.at("companion-menu").focused = true; }));
    // It is the change during the wait that keeps the menu. Nothing here makes it compact again,
    // and yet it leaves in the end.
    EXPECT_FALSE(leave([&] { panels.sizes.set_menu_layout("expanded", "").value(); }));
    update_companion_shell_surface(store, "screen_config_panel", {.visible = true}, "");
    EXPECT_FALSE(leave([] {}));
    update_companion_shell_surface(store, "screen_config_panel", {.visible = false}, "");
    desktop.failing = "hide menu";
    EXPECT_FALSE(leave([] {}));
    EXPECT_EQ(last_reason("menu_panel"), "menu_panel_blur_hide_failed");
    desktop.failing.clear();
    EXPECT_TRUE(leave([] {}));
    EXPECT_EQ(last_reason("menu_panel"), "menu_panel_blurred");
    desktop.at("companion-menu").left();
    EXPECT_TRUE(tasks.running().empty());
}

TEST_F(CompanionPanelsTest, InAMatchTheTextBoxLeavesTheMapAndTheAbilitiesFree) {
    store_presence_gameflow(store, GamePhase::in_progress, true);
    open_and_focus();
    // Without a match the box would end at 952 + 76 = 1028. Here it ends at 536 + 76 = 612, with
    // the same size and the same distance from the figure.
    EXPECT_EQ(desktop.at("companion-input").rect, (LogicalRect{1540, 536, 288, 76}));
}

TEST_F(CompanionPanelsTest, PagesHaveThemMadeAsHighAsTheyNeed) {
    constexpr double nothing = std::numeric_limits<double>::quiet_NaN();
    EXPECT_EQ(panels.sizes.resize_input({90, "inline", ""}).error().text(), "companion_input_panel_missing");
    open_and_focus();
    const std::string long_reason(200, 'x');
    // 300 is cut to 212, the mode is trimmed and put into lower case, and the reason is cut to 96
    // characters. The bottom edge stays: 816 + 212 is 1028, as 952 + 76 was before.
    const Json high = panels.sizes.resize_input({300, " Wrapped ", long_reason}).value();
    EXPECT_EQ(high["requestedHeight"], Json(300.0));
    EXPECT_EQ(high["appliedHeight"], Json(212.0));
    EXPECT_EQ(high["clamped"], Json(true));
    EXPECT_EQ(high["layout"]["mode"], Json("wrapped"));
    EXPECT_EQ(high["layout"]["requestedHeight"], Json(212.0));
    EXPECT_EQ(high["layout"]["lastReason"], Json(long_reason.substr(0, 96)));
    EXPECT_EQ(desktop.at("companion-input").rect, (LogicalRect{1540, 816, 288, 212}));
    rest();
    EXPECT_EQ(focus()["generation"], Json(2));
    // A height that is not a number becomes 76, the height of the empty box.
    EXPECT_EQ(panels.sizes.resize_input({nothing, "inline", ""}).value()["requestedHeight"], Json(76.0));
    rest();
    EXPECT_EQ(panels.sizes.resize_input({80, "tall", ""}).error().text(), "companion_input_panel_layout_mode_invalid");

    // The refusal lasts, so moving back fails too and the error names both. The size can still be
    // restored, which is why the height is 76 again.
    desktop.failing = "move input";
    EXPECT_EQ(panels.sizes.resize_input({100, "inline", ""}).error().text(),
              "companion_input_panel_resize_failed:reposition companion input panel: refused:rollback_failed:position:"
              "refused");
    EXPECT_EQ(desktop.at("companion-input").rect.height, 76);

    EXPECT_EQ(panels.sizes.set_menu_layout("expanded", "").error().text(), "companion_menu_panel_not_visible");
    ASSERT_EQ(set("menu_panel"), "");
    EXPECT_EQ(panels.sizes.set_menu_layout("expanded", "").value()["appliedHeight"], Json(492.0));
    EXPECT_EQ(last_told("menu companion-menu-panel-layout")["layoutMode"], Json("expanded"));
    // Hides the menu in the middle of the change. The check after the last step notices it, and
    // the height goes back to 492.
    desktop.meanwhile = [&](std::string_view step) {
        if (step == "focus menu") desktop.at("companion-menu").visible = false;
    };
    EXPECT_EQ(panels.sizes.set_menu_layout("compact", "").error().text(),
              "companion_menu_panel_not_visible_after_apply");
    EXPECT_EQ(desktop.at("companion-menu").rect.height, 492);
}

TEST_F(CompanionPanelsTest, OnlyTheReplyThatIsShownHasASize) {
    const auto resize = [&](std::string_view item) {
        const auto resized = panels.sizes.resize_reply(item, {100, "standard", ""});
        return resized ? "" : resized.error().text();
    };
    EXPECT_EQ(resize(" "), "companion_reply_panel_item_id_required");
    // The caption's item is accepted without a reply of that name, but the panel still has to be
    // visible.
    caption = "c";
    EXPECT_EQ(resize("c"), "companion_reply_panel_not_visible");
    panels.reply.present({"a", parsed(R"({"itemId": "a"})")});
    EXPECT_EQ(resize("b"), "companion_reply_panel_resize_stale_item");
    EXPECT_EQ(resize(" a "), "");
    EXPECT_EQ(resize("c"), "");
    EXPECT_EQ(layout("replyPanelLayout")["appliedHeight"], Json(100.0));

    // Another reply arrives while the window is being resized. The new size belonged to the old
    // one, so it is undone and the height is 100 again.
    desktop.meanwhile = [&](std::string_view step) {
        if (step == "resize reply") store.pending_reply().set({"d", {}});
    };
    EXPECT_EQ(panels.sizes.resize_reply("a", {200, "expanded", ""}).error().text(),
              "companion_reply_panel_resize_stale_item_after_apply");
    EXPECT_EQ(desktop.at("companion-reply").rect.height, 100);
    EXPECT_EQ(layout("replyPanelLayout")["lastReason"], Json("reply_panel_stale_resize_rollback"));
}

TEST_F(CompanionPanelsTest, AReplyIsShownBesideTheFigureOrByIt) {
    const VisibleReply reply{"a", parsed(R"({"itemId": "a"})")};
    EXPECT_EQ(panels.reply.present(reply), "reply_panel");
    // It stands above the figure: 878 + 70 = 948 is ten above the figure's top at 958.
    EXPECT_EQ(desktop.at("companion-reply").rect, (LogicalRect{1628, 878, 280, 70}));
    EXPECT_EQ(last_told("reply companion-session-visible-reply")["presentationSurface"], Json("reply_panel"));
    // While a reply is shown, the caption neither takes over the panel nor closes it.
    EXPECT_FALSE(panels.reply.open_for_caption());
    panels.reply.close_after_caption();
    EXPECT_TRUE(is_seen("companion-reply"));

    ASSERT_TRUE(panels.reply.hide(" ").has_value());
    EXPECT_EQ(last_reason("reply_panel"), "reply_panel_hide");
    EXPECT_FALSE(store.pending_reply().exists());

    // Whichever step fails, the reply goes to the figure's own page instead, and nothing stays
    // pending for a panel that is not there.
    for (const char* step : {"move reply", "top reply", "show reply"}) {
        desktop.at("companion-reply").on_top = false;
        desktop.failing = step;
        EXPECT_EQ(panels.reply.present(reply), "anchor_fallback") << step;
        EXPECT_EQ(last_told("pet companion-session-visible-reply")["presentationSurface"], Json("anchor_fallback"));
        EXPECT_FALSE(store.pending_reply().exists()) << step;
    }
    EXPECT_EQ(last_reason("reply_panel"), "reply_panel_show_failed");
    desktop.failing.clear();

    EXPECT_TRUE(panels.reply.open_for_caption());
    EXPECT_TRUE(is_seen("companion-reply"));
    panels.reply.close_after_caption();
    EXPECT_FALSE(is_seen("companion-reply"));
    const test::Variable off("TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "0");
    EXPECT_FALSE(panels.reply.open_for_caption());
}

TEST_F(CompanionPanelsTest, TheyFollowTheFigure) {
    open_and_focus();
    ASSERT_EQ(set("menu_panel"), "");
    desktop.at(pet).rect = {20, 300, 64, 64};
    // Three moves in a row share one wait of 16 ms. The figure is now too near the left edge, so
    // the panels change sides: 20 + 64 + 10 = 94.
    for (int step = 0; step < 3; ++step) panels.windows.follow_figure_soon();
    pass(16ms);
    ASSERT_TRUE(test::eventually([&] { return tasks.running().empty(); }));
    EXPECT_EQ(desktop.at("companion-input").rect.x, 94);
    EXPECT_EQ(desktop.at("companion-menu").rect.x, 94);
    // Opening the box has already told its page one placement, so the three calls can have added
    // no more than one.
    EXPECT_EQ(std::ranges::count(desktop.done, "size input") + told("input companion-input-panel-placement"), 2);
}

}
}
