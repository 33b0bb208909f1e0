/*
 * Checks the two commands with which the overlay page reports where its surfaces are. Workspace
 * reports are numbered, expire with the clock and decide which areas of the overlay window count
 * as visible; passive reports describe what could be clicked. The fixture puts a signed-in player
 * into a running match with the game in the foreground, and the tests then take away one of these
 * conditions at a time or send a malformed report.
 */
#include "commands/overlay/surface_reports.hpp"
#include "platform/web_view/window_state.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/game_window.hpp"
#include "services/overlays/places/workspace.hpp"
#include "services/overlays/windows/window_factory.hpp"
#include "support/commands/command_test.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

struct SurfaceReports : test::CommandTest {
    SurfaceReports() {
        application.managed().lend(factory);
        application.managed().lend(workspace);
        add_surface_report_commands(registry, context);
        settings.commit_setting_value("authSession", parsed(R"({"token":"t"})")).value();
        const auto inner = state.inner.lock();
        inner->raw_gameflow_phase = "InProgress";
        inner->map_id = 11;
        state.area<bridge::TrackedWindow>().lock()->latest =
            WindowInfo{.handle = "0x7", .kind = "game", .is_foreground = true};
    }

    // The text in more is put directly behind the surfaces, so it has to begin with its own comma.
    // Session and epoch stay the same, which leaves the sequence to tell old reports from new
    // ones.
    std::string report(std::string_view surfaces, int sequence, std::string_view more = "",
                       const char* window = "overlay-main") {
        return call("overlay_report_workspace_surfaces",
                    fmt::format(R"({{"payload":{{"session":"s","epoch":1,"sequence":{},"viewport":[1280,720],
                                    "surfaces":{}{}}}}})",
                                sequence, surfaces, more),
                    window);
    }
    // No value means that no areas are set, which differs from an empty list, where nothing is
    // visible.
    std::optional<std::vector<Bounds>> visible_areas() {
        return application.window("overlay-main")->state()->facts.lock()->visible_areas;
    }

    overlays::WindowFactory factory{context, {.is_launcher_active = [] { return false; }}};
    overlays::Workspace workspace{clock};
};

TEST_F(SurfaceReports, CountOnlyFromTheMainOverlayInAMatch) {
    constexpr const char* panel = R"([{"id":"quest-log","rect":[10,20,110.5,60],"scale":1}])";
    EXPECT_EQ(report(panel, 1, "", "main"), "workspace_controller_only");
    EXPECT_EQ(report(R"([{"id":"minimap","rect":[0,0,1,1],"scale":1}])", 1), "invalid_workspace_surfaces");
    EXPECT_EQ(report(panel, 1, R"(,"surface":1)"), "invalid value for field `surface`");
    EXPECT_EQ(report(R"([{"id":"quest-log","rect":[0,0,1],"scale":1}])", 1), "invalid value for field `rect`");

    // The refused reports did not use up their number, so 1 is still accepted here.
    EXPECT_EQ(report(panel, 1), "true");
    EXPECT_EQ(report("[]", 2, R"(,"renewOnly":true)"), "true");
    EXPECT_EQ(report(panel, 2), "false") << "an old one";
    // A renewal extends an earlier report only while that one is still valid, and after 1200
    // milliseconds it no longer is.
    clock.advance(1200ms);
    EXPECT_EQ(report("[]", 3, R"(,"renewOnly":true)"), "false") << "too late";
    state.area<bridge::TrackedWindow>().lock()->latest->is_foreground = false;
    EXPECT_EQ(report(panel, 4), "false");
}

TEST_F(SurfaceReports, TellWhereTheOverlayMayHideTheGame) {
    constexpr const char* panel = R"([{"id":"quest-log","rect":[10.5,20,110.5,60],"scale":1}])";
    report(panel, 1);
    // The rectangle holds left, top, right and bottom, and the bounds hold a position and a size.
    // Fractions are rounded outwards: 10.5 becomes 10 and 110.5 becomes 111, so the width is 101;
    // the height is 60 - 20 = 40.
    EXPECT_EQ(visible_areas(), (std::vector<Bounds>{{10, 20, 101, 40}}));
    report("[]", 2, R"(,"renewOnly":true)");
    // A renewal has no surfaces of its own, and its empty list must not clear the areas.
    EXPECT_EQ(visible_areas(), (std::vector<Bounds>{{10, 20, 101, 40}}));
    state.inner.lock()->raw_gameflow_phase = "ChampSelect";
    EXPECT_TRUE(factory.show_overlay_window(*application.window("overlay-main"), true));
    EXPECT_EQ(visible_areas(), std::nullopt) << "in a draft it is one panel";
    state.inner.lock()->raw_gameflow_phase = "GameStart";
    report("[]", 3);
    EXPECT_EQ(visible_areas(), std::vector<Bounds>()) << "nothing is shown yet";
}

TEST_F(SurfaceReports, TellWhatCouldBeClicked) {
    const auto passive = [&](std::string_view surfaces, std::string_view more = "",
                             const char* window = "overlay-main") {
        return call("overlay_report_passive_surfaces",
                    fmt::format(R"({{"payload":{{"session":"s","epoch":1,"sequence":1,"viewport":[1280,720],
                                    "surfaces":{}{}}}}})",
                                surfaces, more),
                    window);
    };
    constexpr const char* invalid = "invalid_passive_surfaces";
    struct Case {
        const char* surfaces;
        const char* expected;
    };
    // A surface may be an object or a plain row of values. Refused are a right edge of 1281 in a
    // viewport of 1280, a width of zero from 5 to 5, drag actions without a workspace, an unknown
    // workspace and an action whose left edge 2 lies beyond its right edge 1. Three numbers
    // instead of four already fail while the field is read, hence the other message.
    const Case cases[] = {
        {R"([{"id":"a","rect":[0,0,1280,720]}])", "false"},  // nobody follows the pointer yet
        {R"([["a",[0,0,9,9],true,"quest-log",[[1,1,2,2]],[[3,3,4,4]]]])", "false"},
        {R"([{"id":"a","rect":[0,0,1281,720]}])", invalid},
        {R"([{"id":"a","rect":[5,0,5,720]}])", invalid},
        {R"([{"id":"a","rect":[0,0,9,9],"dragActions":[[1,1,2,2]]}])", invalid},
        {R"([{"id":"a","rect":[0,0,9,9],"workspace":"minimap"}])", invalid},
        {R"([{"id":"a","rect":[0,0,9,9],"actions":[[2,1,1,2]]}])", invalid},
        {R"([{"id":"a","rect":[0,0,9,9],"actions":[[1,1,2]]}])", "invalid value for field `actions`"},
    };
    for (const Case& c : cases) EXPECT_EQ(passive(c.surfaces), c.expected) << c.surfaces;
    // Passive reports can't be renewed, even with surfaces that were accepted before.
    EXPECT_EQ(passive(cases[0].surfaces, R"(,"renewOnly":true)"), invalid);
    EXPECT_EQ(passive("[]", "", "main"), "overlay_main_only");
}

}
}
