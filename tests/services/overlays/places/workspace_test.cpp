/*
 * Checks what is believed about the panels that a page reports, and for how long. A report is
 * first checked on its own, and then a Workspace keeps it for the window it was made in until it
 * ages out or a newer one takes over. The same object remembers for a while which windows the
 * program itself has placed, so that these moves aren't taken for the user's. The last test
 * computes the place of the Mayhem panel, which needs no Workspace.
 */
#include "services/overlays/places/workspace.hpp"
#include <gtest/gtest.h>

namespace tarnivel::overlays {
namespace {

// Session, epoch 1, sequence 5 and viewport, then one panel. Its rectangle is given by its edges,
// left, top, right and bottom, not by a width and height.
const WorkspaceSurfaceReport report{"s", 1, 5, {1280, 720}, {{"quest-log", {0, 0, 100, 100}, 1}}};
const WorkspaceSetting in_match{7001, "0x10", {0, 0, 1280, 720}};

TEST(Workspace, RefusesReportsThatCannotBeTrue) {
    struct Case {
        const char* name;
        std::function<void(WorkspaceSurfaceReport&)> change;
        bool valid = false;
    };
    // Each case spoils one thing in a valid report. An edge may lie one pixel outside the
    // viewport, so 1281 of 1280 passes and 1282 doesn't.
    const Case cases[] = {
        {"as it is", [](auto&) {}, true},
        {"no panels", [](auto& r) { r.surfaces.clear(); }, true},
        {"a pixel over the edge", [](auto& r) { r.surfaces[0].rect[2] = 1281; }, true},
        {"two pixels over the edge", [](auto& r) { r.surfaces[0].rect[2] = 1282; }},
        {"no session", [](auto& r) { r.session.clear(); }},
        {"endless session", [](auto& r) { r.session.assign(97, 's'); }},
        {"the same panel twice", [](auto& r) { r.surfaces.push_back(r.surfaces[0]); }},
        {"unknown panel", [](auto& r) { r.surfaces[0].id = "minimap"; }},
        {"too large", [](auto& r) { r.surfaces[0].scale = 1.6; }},
        {"no scale", [](auto& r) { r.surfaces[0].scale = NAN; }},
        {"inside out",
         [](auto& r) {
             // Left and right are both 100, so the panel has no width.
             r.surfaces[0].rect = {100, 0, 100, 50};
         }},
        {"no number", [](auto& r) { r.surfaces[0].rect[0] = NAN; }},
        {"renews with panels", [](auto& r) { r.renew_only = true; }},
        {"no viewport", [](auto& r) { r.viewport[0] = 0; }},
        {"endless viewport", [](auto& r) { r.viewport[1] = 16385; }},
    };
    for (const Case& c : cases) {
        auto changed = report;
        c.change(changed);
        EXPECT_EQ(validate_workspace_surfaces(changed), c.valid) << c.name;
    }
}

// A report holds for less than 1200 ms. The renewal at 1100 ms starts that time again, so it still
// holds at 2200 ms and has ended at 2300 ms.
TEST(Workspace, BelievesAReportForAWhileAndWhereItWasMade) {
    ManualClock clock;
    Workspace workspace(clock);
    auto renewal = report;
    renewal.renew_only = true;
    renewal.surfaces.clear();
    EXPECT_FALSE(workspace.apply_workspace_report(renewal, in_match));  // there is nothing to renew
    EXPECT_TRUE(workspace.apply_workspace_report(report, in_match));
    EXPECT_FALSE(workspace.apply_workspace_report(report, in_match));  // overtaken

    clock.advance(1100ms);
    EXPECT_TRUE(workspace.current_workspace_report(in_match));
    auto moved = in_match;
    // One pixel is enough: a report counts only for the exact overlay rectangle it was made in,
    // and can't be renewed from another.
    moved.main_overlay.x = 1;
    EXPECT_FALSE(workspace.current_workspace_report(moved));
    renewal.sequence = 6;
    EXPECT_FALSE(workspace.apply_workspace_report(renewal, moved));
    EXPECT_TRUE(workspace.apply_workspace_report(renewal, in_match));

    clock.advance(1100ms);
    // The renewal carried no panels itself. Those of the first report live on.
    EXPECT_EQ(workspace.current_workspace_report(in_match)->surfaces, report.surfaces);
    clock.advance(100ms);
    EXPECT_FALSE(workspace.current_workspace_report(in_match));
    // The number is new, but the report has run out by now, and a renewal can't revive it.
    renewal.sequence = 7;
    EXPECT_FALSE(workspace.apply_workspace_report(renewal, in_match));

    // A new session needs a higher epoch, even after the old report has ended. With epoch 2 the
    // sequence may start lower again, here 5 after 6.
    auto reloaded = report;
    reloaded.session = "t";
    EXPECT_FALSE(workspace.apply_workspace_report(reloaded, in_match));
    reloaded.epoch = 2;
    EXPECT_TRUE(workspace.apply_workspace_report(reloaded, in_match));
}

// A placement counts as recent for less than 1200 ms. A held rectangle lasts longer: it is still
// there after 29.2 s and gone after 30.2 s. Holding one doesn't count as placing it.
TEST(Workspace, TellsItsOwnMovesFromTheUsers) {
    ManualClock clock;
    Workspace workspace(clock);
    workspace.hold_workspace_rect("overlay-economy", {1, 2, 3, 4});
    workspace.note_workspace_placement_time("overlay-main");
    workspace.note_mayhem_main_rect_applied({10, 10, 380, 440});
    EXPECT_FALSE(workspace.recently_placed("overlay-economy"));
    // Position may differ by a pixel. Right after the move even a quite different size is
    // accepted, but 1199 ms later the size must fit as well.
    EXPECT_TRUE(workspace.mayhem_main_rect_recently_applied({11, 9, 64, 52}));

    clock.advance(1199ms);
    EXPECT_TRUE(workspace.recently_placed("overlay-main"));
    EXPECT_FALSE(workspace.mayhem_main_rect_recently_applied({11, 9, 64, 52}));
    EXPECT_TRUE(workspace.mayhem_main_rect_recently_applied({11, 9, 381, 440}));
    clock.advance(1ms);
    EXPECT_FALSE(workspace.recently_placed("overlay-main"));

    clock.advance(28s);
    EXPECT_EQ(workspace.workspace_held_rect("overlay-economy"), (LogicalRect{1, 2, 3, 4}));
    clock.advance(1s);
    EXPECT_EQ(workspace.workspace_held_rect("overlay-economy"), std::nullopt);
}

TEST(Workspace, KeepsTheMayhemPanelAtItsEdgeOfTheGame) {
    const LogicalRect game{0, 0, 1920, 1080}, larger{100, 100, 2560, 1440};
    const LogicalRect usual{1517, 194, 380, 440}, remembered{1400, 300, 380, 440};
    EXPECT_EQ(mayhem_main_ingame_rect(game, {}, {}, 1), usual);
    // A remembered place without a width is useless, so the usual one is taken.
    EXPECT_EQ(mayhem_main_ingame_rect(game, LogicalRect{0, 0, 0, 440}, game, 1), usual);
    // Without the viewport it was measured against, only the height on the screen, 300, is kept.
    // The panel goes back to its usual distance from the right edge.
    EXPECT_EQ(mayhem_main_ingame_rect(game, remembered, {}, 1), (LogicalRect{1517, 300, 380, 440}));
    // 140 from the right and 300 from the top, in another game window too.
    EXPECT_EQ(mayhem_main_ingame_rect(larger, remembered, game, 1), (LogicalRect{2140, 400, 380, 440}));
}

}
}
