/*
 * Checks where the main overlay stands before a match. The wanted layout is read from
 * OverlayState, compared with the previous one and turned into calls to the desktop. Docked
 * windows follow the client, floating ones stay where the user put them, and the rail view has a
 * size rule of its own that has to be undone on the way out.
 */
#include "services/overlays/orchestrator/pregame_surface.hpp"
#include <gmock/gmock.h>
#include "services/bridge/game_window.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/scripted_desktop.hpp"
#include "services/settings/settings.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::overlays {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Layout = PregameLayout;

struct Surface : testing::Test {
    Surface() {
        desktop.windows["overlay-main"].place.rect = {700, 300, 320, 400};
        state.area<bridge::TrackedWindow>().lock()->latest =
            WindowInfo{.process_name = "LeagueClientUx.exe", .bounds = {100, 50, 1280, 720}};
    }
    // Stores the layout, lays the window out and returns the desktop calls this took. An empty
    // result means that nothing had to change.
    std::vector<std::string> show(Layout::Mode mode, Layout::View view) {
        state.area<OverlayState>().lock()->pregame_layout = {mode, view};
        surface.layout_overlay_main_surfaces();
        return desktop.take();
    }
    const LogicalRect& place() { return desktop.windows["overlay-main"].place.rect; }

    test::TemporaryFolder folder;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    bridge::BridgeState state;
    ScriptedDesktop desktop;
    OverlayReveal reveal{desktop, state};
    PregameSurface surface{desktop, reveal, state, settings};
};

TEST_F(Surface, StandsBesideTheClientAndFollowsIt) {
    EXPECT_THAT(show(Layout::Mode::none, Layout::View::full), IsEmpty());
    EXPECT_THAT(show(Layout::Mode::docked, Layout::View::expanded), ElementsAre("move main"));
    // The client's right edge and top, 12 pixels on: 100 + 1280 + 12 = 1392 and 50 + 12 = 62. The
    // window keeps its size.
    EXPECT_EQ(place(), (LogicalRect{1392, 62, 320, 400}));
    EXPECT_THAT(show(Layout::Mode::docked, Layout::View::expanded), IsEmpty());
    state.area<bridge::TrackedWindow>().lock()->latest->bounds.x = 50;
    EXPECT_THAT(show(Layout::Mode::docked, Layout::View::expanded), ElementsAre("move main"));
    // Four layouts, but only two events.
    EXPECT_EQ(desktop.events.size(), 2u);
    EXPECT_EQ(desktop.events.back().second["docked"], Json(true));
}

TEST_F(Surface, StaysWhereTheUserHasPutIt) {
    show(Layout::Mode::floating, Layout::View::expanded);
    // Stands for the user moving and resizing the window between two passes.
    desktop.windows["overlay-main"].place.rect = {10, 20, 500, 500};
    EXPECT_THAT(show(Layout::Mode::floating, Layout::View::expanded), IsEmpty());

    settings.commit_setting_value("activeVisualConfig", parsed(R"({"fontSize":1.2})")).value();
    EXPECT_THAT(show(Layout::Mode::floating, Layout::View::expanded), ElementsAre("move main"));
    // The size grows with the font from what the user chose, 500 * 1.2 = 600, and the corner
    // stays.
    EXPECT_EQ(place(), (LogicalRect{10, 20, 600, 600}));
}

TEST_F(Surface, ShrinksToARailAndBack) {
    EXPECT_THAT(show(Layout::Mode::floating, Layout::View::rail), ElementsAre("shrink main", "move main"));
    EXPECT_THAT(show(Layout::Mode::floating, Layout::View::compact), ElementsAre("usual size main", "move main"));
    show(Layout::Mode::floating, Layout::View::rail);
    desktop.take();
    // Leaving from the rail gives the window its usual size back and resets the stored layout. The
    // second call finds nothing left to undo.
    surface.leave();
    EXPECT_THAT(desktop.take(), ElementsAre("usual size main"));
    EXPECT_EQ(state.area<OverlayState>().lock()->pregame_layout, Layout());
    surface.leave();
    EXPECT_THAT(desktop.take(), IsEmpty());
}

}
}
