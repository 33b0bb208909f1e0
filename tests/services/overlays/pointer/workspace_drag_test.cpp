/*
 * Checks the drags that move and scale the panels of the workspace, from the press to the stored
 * place. A drag begins on a panel from the latest report or on a panel's own window, is moved or
 * scaled while the match and the report hold, and is stored only when it is finished. Panels on
 * the main overlay are stored in units of its page, while the window of a panel keeps its place in
 * the window memories. Later tests add the mouse hook and the controller that steers a drag from
 * presses and releases.
 */
#include "services/overlays/pointer/workspace_drag.hpp"
#include "platform/web_view/window_state.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/game_window.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/overlay_test.hpp"
#include "services/overlays/places/monitor_areas.hpp"
#include "services/overlays/pointer/passive_pointer.hpp"
#include "services/overlays/windows/workspace_reports.hpp"
#include "services/settings/visual_settings.hpp"
#include "support/display.hpp"
#include "support/full_disk.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"

namespace tarnivel::overlays {
namespace {

// A match on Summoner's Rift in a window at (100, 50); the main overlay lies on it, with two pixels to each of its
// page.
struct PanelDrag : OverlayTest {
    // The overlay gets the same rectangle as the game window. Screen point (600, 100), used by
    // most of the tests, is (250, 25) on the page and lies on "live-guidance".
    PanelDrag() {
        managed.lend(workspace);
        managed.lend(visuals);
        settings.commit_setting_value("authSession", parsed(R"({"token": "t"})")).value();
        set_phase("InProgress");
        state.inner.lock()->map_id = 11;
        look_at_game(true);
        overlay = create("overlay-main");
        overlay.set_position(PhysicalPosition{100, 50}).value();
        overlay.set_size(PhysicalSize{1280, 720}).value();
        overlay.show().value();
        report();
    }

    // Only the foreground flag changes. The game window stays known, with the same handle and
    // bounds.
    void look_at_game(bool on) {
        state.area<bridge::TrackedWindow>().lock()->latest =
            WindowInfo{.handle = "0x10", .kind = "game", .is_foreground = on, .bounds = {100, 50, 1280, 720}};
    }
    // Every report gets a higher sequence, since one that isn't newer than the last would be
    // refused. An empty list is a valid report that says no panel is there.
    void report(std::vector<WorkspaceSurfaceReport::Surface> panels = {{"live-guidance", {200, 20, 400, 60}, 1},
                                                                       {"quest-log", {0, 100, 120, 300}, 1}}) {
        ASSERT_TRUE(apply_workspace_surfaces(context, overlay,
                                             {.session = "s",
                                              .epoch = 1,
                                              .sequence = ++sequence,
                                              .viewport = {640, 360},
                                              .surfaces = std::move(panels)})
                        .value());
    }
    // What is stored for the panel, or null as long as nothing is.
    Json kept(std::string_view panel) const {
        return settings.read_setting_value("activeVisualConfig")["overlaySurfaceVisuals"][panel];
    }

    Workspace workspace{clock};
    settings::VisualSettings visuals{settings};
    WorkspaceDrags drags{context};
    WebWindow overlay;
    std::uint64_t sequence = 0;
};

// 100 and 200 pixels on the screen are 50 and 100 on the page, which takes the panel from (200,
// 20) to (250, 120). Moving alone stores nothing.
TEST_F(PanelDrag, KeepsWhereAPanelIsLeft) {
    auto drag = drags.begin_workspace_drag("live-guidance", 600, 100).value();
    EXPECT_TRUE(drags.move_workspace_drag(drag, 700, 300));
    EXPECT_EQ(drag.position, (LogicalPosition{250, 120}));
    EXPECT_TRUE(kept("live-guidance").is_null());
    drags.finish_workspace_drag(drag);
    EXPECT_EQ(kept("live-guidance"), parsed(R"({"scale": 1.0, "x": 250.0, "y": 120.0, "width": 200.0, "height": 40.0,
                                                "viewportWidth": 640.0, "viewportHeight": 360.0})"));
    EXPECT_FALSE(drags.is_dragging());

    // No new report has come, so the panel still starts at (200, 20). It is 200 wide on a page of
    // 640, so it can't go further right than 440.
    drag = drags.begin_workspace_drag("live-guidance", 600, 100).value();
    drags.move_workspace_drag(drag, 5000, -5000);
    EXPECT_EQ(drag.position, (LogicalPosition{440, 0})) << "wholly inside";
}

// The event goes out although the file can't be written, and it agrees with what the settings hold
// in memory.
TEST_F(PanelDrag, PagesLearnOfThePlaceOnAFullDiskToo) {
    Json told;
    managed.manage(std::make_shared<bridge::AllWindowEventTap>(
        bridge::AllWindowEventTap{[&](std::string_view channel, const Json& config) {
            if (channel == "update-visuals") told = config["overlaySurfaceVisuals"]["live-guidance"];
        }}));
    auto drag = drags.begin_workspace_drag("live-guidance", 600, 100).value();
    drags.move_workspace_drag(drag, 700, 300);
    {
        const test::FullDisk disk;
        drags.finish_workspace_drag(drag);
    }
    EXPECT_EQ(std::as_const(told)["x"], Json(250.0));
    EXPECT_EQ(told, kept("live-guidance"));
}

// A folded panel is narrower than the open one, so its own left edge would be the wrong place to
// store. The open panel is 380 wide, 570 at scale 1.5, and with its right end at 598 it begins at
// 28.
TEST_F(PanelDrag, KeepsWhereAFoldedPanelWillOpen) {
    state.inner.lock()->queue_id = 2400;
    state.area<OverlayState>().lock()->overlay_collapsed = true;
    report({{"mayhem-build", {460, 20, 598, 80}, 1.5}});
    // The drag is finished without a single move, and the place is stored all the same.
    drags.finish_workspace_drag(drags.begin_workspace_drag("mayhem-build", 1040, 110).value());
    EXPECT_EQ(kept("mayhem-build"), parsed(R"({"scale": 1.5, "x": 28.0, "y": 8.0, "viewportWidth": 640.0})"))
        << "its right end stays";
}

TEST_F(PanelDrag, OnTheRiftNothingMovesTheMayhemPanel) {
    report({{"mayhem-build", {460, 20, 598, 80}, 1}});  // the name by which a word on a skill point goes
    // The point is (470, 30) on the page and inside the reported panel, so the refusal isn't a
    // miss.
    EXPECT_FALSE(drags.begin_workspace_drag_anywhere(1040, 110));
}

// One notch of 120 adds 6 percent. However far the wheel turns, the scale stays between 0.8 and
// 1.5.
TEST_F(PanelDrag, ScalesByTheWheel) {
    auto drag = drags.begin_workspace_drag_anywhere(600, 100).value();
    EXPECT_TRUE(drags.scale_workspace_drag(drag, 600, 100, 120));
    EXPECT_DOUBLE_EQ(drag.scale, 1.06);
    EXPECT_TRUE(drags.scale_workspace_drag(drag, 600, 100, 1200));
    EXPECT_DOUBLE_EQ(drag.scale, 1.5);
    EXPECT_TRUE(drags.scale_workspace_drag(drag, 600, 100, -2400));
    EXPECT_DOUBLE_EQ(drag.scale, 0.8);

    auto log = drags.begin_workspace_drag("quest-log", 200, 300).value();  // 50 and 125 on the page
    EXPECT_TRUE(drags.scale_workspace_drag(log, 200, 300, 1200));
    // The pointer is 50 right of and 25 below the panel's corner. At 1.5 that becomes 75 and 37.5,
    // so the corner would be at (-25, 87.5), and the left edge is stopped at 0.
    EXPECT_EQ(log.position, (LogicalPosition{0, 87.5})) << "the pointer keeps its place on the panel";
}

TEST_F(PanelDrag, NeedsThePanelAndTheMatch) {
    struct Case {
        const char* name;
        std::function<void()> happens;
    };
    const Case cases[] = {{"too long",
                           [&] {
                               // The fresh report afterwards makes sure that the length of the
                               // drag ends it, not the age of the report.
                               clock.advance(30s + 1ms);
                               report();
                           }},
                          {"another window", [&] { look_at_game(false); }},
                          {"the panel has gone", [&] { report({}); }},
                          {"no news of it", [&] { clock.advance(1200ms); }},
                          {"another drag", [&] {
                               // A second drag takes over, and the first can neither move nor
                               // store anything from then on.
                               clock.advance(1ms);
                               drags.begin_workspace_drag("quest-log", 200, 300);
                           }}};
    for (const Case& c : cases) {
        // Undoes what the case before has changed, as all of them share one fixture.
        look_at_game(true);
        report();
        auto drag = drags.begin_workspace_drag("live-guidance", 600, 100).value();
        c.happens();
        EXPECT_FALSE(drags.move_workspace_drag(drag, 700, 300)) << c.name;
        // Finishing a drag that has lost its ground is allowed, but stores nothing.
        drags.finish_workspace_drag(drag);
        EXPECT_TRUE(kept("live-guidance").is_null()) << c.name;
    }
    look_at_game(true);
    report();
    // This is (0, 325) on the page, beside the panel that is asked for.
    EXPECT_FALSE(drags.begin_workspace_drag("live-guidance", 100, 700));
    EXPECT_FALSE(drags.begin_workspace_drag("minimap", 600, 100));
}

// The check leaves a drag alone as long as the game is in front, and drops it when it isn't.
TEST_F(PanelDrag, IsGivenUpWithItsMatch) {
    ASSERT_TRUE(drags.begin_workspace_drag("live-guidance", 600, 100));
    drags.check_workspace_drag();
    EXPECT_TRUE(drags.is_dragging());
    look_at_game(false);
    drags.check_workspace_drag();
    EXPECT_FALSE(drags.is_dragging());
}

// The economy panel has a window of its own, so here the window itself moves, in pixels of the
// screen. That needs a display with a monitor.
TEST_F(PanelDrag, MovesTheWindowOfThePanelThatHasOne) {
    const test::Display display;
    const test::Variable variable("DISPLAY", display.name());
    while (current_monitors().empty()) std::this_thread::sleep_for(10ms);  // those before are remembered for a moment
    const WebWindow economy = create("overlay-economy", {300, 200, 360, 306});
    economy.set_position(PhysicalPosition{300, 200}).value();
    economy.show().value();
    // (105, 80) on the page, where no reported panel lies, so the window is what the drag finds.
    auto drag = drags.begin_workspace_drag_anywhere(310, 210).value();
    EXPECT_EQ(drag.surface, "economy-panel");
    // The rectangle is held for the whole drag and let go when it finishes.
    EXPECT_TRUE(workspace.workspace_held_rect("overlay-economy"));
    // 20 to the right and 40 down takes the window from (300, 200) to (320, 240).
    EXPECT_TRUE(drags.move_workspace_drag(drag, 330, 250));
    EXPECT_TRUE(drags.move_workspace_drag(drag, 30'000, 250)) << "the pointer may come back";
    EXPECT_EQ(economy.outer_position(), (PhysicalPosition{320, 240})) << "but nothing leaves the screen";
    EXPECT_TRUE(drags.scale_workspace_drag(drag, 330, 250, 1200));
    EXPECT_EQ(economy.outer_position(), (PhysicalPosition{320, 240}));
    // 360 by 306 at scale 1.5. The window grows from its upper left corner, while a panel on the
    // page grows around the pointer.
    EXPECT_EQ(economy.inner_size(), (PhysicalSize{540, 459}));
    drags.finish_workspace_drag(drag);
    // Only the scale goes to the visual settings. Place and size go to the window memories.
    EXPECT_EQ(kept("economy-panel"), parsed(R"({"scale": 1.5})"));
    EXPECT_EQ(memories.cached_window_memory("overlay-economy"), (LogicalRect{320, 240, 540, 459}));
    EXPECT_FALSE(workspace.workspace_held_rect("overlay-economy"));
}

TEST_F(PanelDrag, TheMouseIsFollowedOnlyWhileAGripIsLookedAt) {
    const test::Display display;
    const test::Variable variable("DISPLAY", display.name());
    overlay.state()->facts.lock()->handle = 1;
    PassivePointer pointer(context);
    managed.lend(pointer);
    // Sends a new report with a grip each time and returns whether the mouse is followed for it.
    // As each call renews the surfaces, it can't be used to watch them run out.
    const auto is_followed = [&] {
        return apply_passive_surfaces(
                   context, overlay,
                   {.session = "s",
                    .epoch = 1,
                    .sequence = ++sequence,
                    .viewport = {640, 360},
                    .surfaces = {{.id = "grip", .rect = {390, 30, 400, 50}, .workspace = "live-guidance"}}})
            .value();
    };
    // Asks for the hook's state without sending a report, so waiting with it doesn't keep the
    // surfaces alive.
    const auto is_registered = [&] { return pointer.passive_mouse_hook_diagnostic()["hookThreadReady"] == Json(true); };
    EXPECT_FALSE(is_followed()) << "nothing runs yet";

    // Declared after the pointer, so it is destroyed first, before the object its task works on.
    TaskPool running;
    running.start("pointer", [&](const Scope& scope) { pointer.run(scope); });
    EXPECT_TRUE(test::eventually(is_followed));
    // With the game in the background a fresh report isn't enough, and the hook goes away until
    // the game is in front again.
    look_at_game(false);
    EXPECT_FALSE(is_followed());
    EXPECT_TRUE(test::eventually([&] { return !is_registered(); }));
    look_at_game(true);
    EXPECT_TRUE(test::eventually(is_followed));
    clock.advance(1200ms);  // the page says nothing more
    EXPECT_TRUE(test::eventually([&] { return !is_registered(); }));
}

// Puts a DragController between presses and drags. It gets positions from the shared pointer, and
// asks a callback whether the surfaces are still there.
struct HeldPress : PanelDrag {
    DragPress press_at(int x, int y) {
        // Takes the next sequence number for the press. Positions and releases belong to it only
        // if they carry the same number.
        DragPress press{
            .sequence = pointer.next_workspace_drag_sequence(), .workspace = "live-guidance", .x = x, .y = y};
        controller.press(press);
        return press;
    }
    WorkspaceDragPointer pointer;
    bool surfaces_there = true;
    // Declared after the pointer and the flag that it uses.
    DragController controller{{drags, pointer, clock, [this](const DragPress&) { return surfaces_there; }}};
};

TEST_F(HeldPress, FollowsThePointerUntilItsRelease) {
    const DragPress press = press_at(600, 100);
    ASSERT_TRUE(controller.workspace_drag_active());
    controller.release({.sequence = press.sequence + 1});
    ASSERT_TRUE(controller.workspace_drag_active()) << "that of another press";
    clock.advance(16ms);
    pointer.publish_workspace_drag_pointer({press.sequence, 620, 140});
    // The tick takes the published position, so nothing is left for a second one.
    controller.tick();
    EXPECT_EQ(pointer.take(), std::nullopt);
    // The place of the release decides, not the last one seen by a tick: (700, 300) gives 250 and
    // 120, as if the drag had gone there directly.
    controller.release({press.sequence, 700, 300});
    EXPECT_FALSE(controller.workspace_drag_active());
    EXPECT_EQ(kept("live-guidance"), parsed(R"({"scale": 1.0, "x": 250.0, "y": 120.0, "width": 200.0, "height": 40.0,
                                                "viewportWidth": 640.0, "viewportHeight": 360.0})"));
}

// However a drag is given up, the controller is free again, no drag is left running and the stored
// place stays untouched.
TEST_F(HeldPress, KeepsNothingWhenItIsGivenUp) {
    struct Case {
        const char* name;
        std::function<void(const DragPress&)> end;
    };
    const Case cases[] = {
        {"another button",
         [&](const DragPress& press) {
             controller.release({press.sequence, 700, 300, true});
         }},
        {"the surfaces have gone",
         [&](const DragPress&) {
             surfaces_there = false;
             // The tick asks the callback, so the drag ends without any release.
             controller.tick();
         }},
        {"held for too long",
         [&](const DragPress& press) {
             // Exactly 30 s is already too long, although the release has the right number and the
             // report is fresh.
             clock.advance(30s);
             report();
             controller.release({press.sequence, 700, 300});
         }},
    };
    for (const Case& c : cases) {
        // The second case clears this flag, and the next press needs it again.
        surfaces_there = true;
        report();
        c.end(press_at(600, 100));
        EXPECT_FALSE(controller.workspace_drag_active()) << c.name;
        EXPECT_FALSE(drags.is_dragging()) << c.name;
        EXPECT_TRUE(kept("live-guidance").is_null()) << c.name;
    }
}

}
}
