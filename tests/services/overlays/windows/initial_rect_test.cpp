/*
 * Checks where an overlay is first put, given its label, the phase, what is remembered and which
 * window is tracked. Each test sets these up and asks through place(), which sets the phase before
 * it asks. Expected places are worked out from the monitors that are found, so the tests hold with
 * a screen and without one.
 */
#include <gtest/gtest.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/game_window.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/overlay_test.hpp"
#include "services/overlays/places/panel_rects.hpp"
#include "services/overlays/places/pregame_rects.hpp"
#include "services/overlays/windows/window_placement.hpp"

namespace tarnivel::overlays {
namespace {

// Other tests may have a screen; places are told by what it is.
struct InitialRect : OverlayTest {
    const Monitors monitors = current_monitors();
    const LogicalRect area = primary_monitor_workspace_rect(monitors);
    // The top of a panel 400 high that keeps 16 pixels free below it.
    const double bottom = area.y + area.height - 416;

    std::optional<LogicalRect> place(std::string_view label, const char* phase) {
        set_phase(phase);
        return initial_overlay_rect(context, label, game_phase_named(phase));
    }
    void remember(std::string_view key, const LogicalRect& rect) { memories.remember_window_geometry(key, rect); }
    void track(const char* process, const Bounds& bounds = {100, 50, 1280, 720}) {
        state.area<bridge::TrackedWindow>().lock()->latest =
            WindowInfo{.process_name = process, .kind = "game", .bounds = bounds};
    }
};

TEST_F(InitialRect, IsTheGamesOwnDuringAMatch) {
    state.inner.lock()->map_id = 11;
    // A remembered place that must not win: during the match the answer is the game's rectangle,
    // or nothing while no window is tracked.
    remember("overlay-main:rift:ingame", {1, 2, 300, 300});
    EXPECT_EQ(place("overlay-main", "InProgress"), std::nullopt) << "its window isn't known yet";
    track("League of Legends.exe");
    EXPECT_EQ(place("overlay-main", "InProgress"), (LogicalRect{100, 50, 1280, 720}));
    EXPECT_EQ(place("overlay-mayhem", "Lobby"), default_overlay_panel_rect(area, "overlay-mayhem"));
}

TEST_F(InitialRect, PutsTheDraftWhereItWasAskedFor) {
    const LogicalRect usual = default_draft_panel_rect(PregameView::expanded, area, 1);
    EXPECT_EQ(place("overlay-main", "ChampSelect"), usual);
    remember("overlay-main:rift:champselect", {500, 200, 900, 900});
    EXPECT_EQ(place("overlay-main", "ChampSelect"), usual) << "the user hasn't moved it";
    settings.commit_setting_value("riftPregameManualPlacement", true).value();
    // The position is remembered but the size is not taken over: 900 x 900 comes back as 320 x
    // 400.
    EXPECT_EQ(place("overlay-main", "ChampSelect"), (LogicalRect{500, 200, 320, 400}));

    using Layout = PregameLayout;
    state.area<OverlayState>().lock()->pregame_layout = {Layout::Mode::docked, Layout::View::compact};
    track("LeagueClientUx.exe", {100, 50, 700, 600});
    // Docked, the panel is placed by the client's rectangle, and the place remembered by hand no
    // longer counts.
    EXPECT_EQ(place("overlay-main", "ChampSelect"),
              anchored_draft_panel_rect(LogicalRect{100, 50, 700, 600}, PregameView::compact, area, {}, 1).rect);

    track("LeagueClientUx.exe", {100, 50, 1280, 720});
    state.inner.lock()->queue_id = 2400;
    // Measured from the client's corner at (100, 50), this is 350 to the right and 58 down.
    EXPECT_EQ(place("overlay-mayhem-draft", "ChampSelect"), (LogicalRect{450, 108, 578, 26}));
}

TEST_F(InitialRect, LinesUpTheDraftsPanels) {
    EXPECT_EQ(place("overlay-draft-team", "ChampSelect"), (LogicalRect{16, bottom, 320, 400}));
    // The panel stands at 1000 unless the area is too narrow: with a width of 1280 it would be
    // 1280 - 336 = 944, which leaves 16 pixels free at the right.
    EXPECT_EQ(place("overlay-draft-challenge", "ChampSelect"),
              (LogicalRect{std::min(1000.0, area.width - 336), bottom, 320, 400}));
    remember("overlay-draft-team", {200, 100, 50, 50});
    const LogicalRect again{200, 100, 320, 400}, in_row{16, bottom, 320, 400};
    // Without a monitor no remembered place can be within reach, so the panel goes to its usual
    // spot in the row.
    EXPECT_EQ(place("overlay-draft-team", "ChampSelect"), monitors.empty() ? in_row : again);
    remember("overlay-draft-team", {-5000, 100, 320, 400});
    clock.advance(1s);
    EXPECT_EQ(place("overlay-draft-team", "ChampSelect"), in_row) << "out of reach";
}

TEST_F(InitialRect, ShowsWhoPlaysWhereBesideTheClient) {
    const LogicalRect usual = default_overlay_panel_rect(area, "overlay-lane");
    const int left = static_cast<int>(area.x), width = static_cast<int>(usual.width);
    // In the first case the client leaves exactly the panel's width free at the left, and the
    // panel fills that gap. With 400 pixels more it stays at its usual x. Its height on the screen
    // and its size are the same in both.
    for (const auto& [client, x] : {std::pair(left + width, area.x), {left + width + 400, usual.x}}) {
        track("LeagueClientUx.exe", {client, 100, 1280, 720});
        EXPECT_EQ(place("overlay-lane", "ChampSelect"), (LogicalRect{x, usual.y, usual.width, usual.height})) << client;
    }
}

}
}
