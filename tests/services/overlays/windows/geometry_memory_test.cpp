/*
 * Checks when a window's place is written to the geometry memory, and under which key. The tests
 * go through remembered(), which makes a window, listens to it, moves it and looks in the memory.
 * Phase, queue, workspace and pregame layout decide whether a move is kept, so they are set before
 * that call. Entries outlive a call, so one that was kept earlier is still found later.
 */
#include "platform/web_view/window_state.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/game_window.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/overlay_test.hpp"
#include "services/overlays/places/workspace.hpp"
#include "services/overlays/windows/window_placement.hpp"

namespace tarnivel::overlays {
namespace {

using Layout = PregameLayout;

struct GeometryMemory : OverlayTest {
    GeometryMemory() {
        managed.lend(workspace);
        // With this map the main overlay's keys contain "rift".
        state.inner.lock()->map_id = 11;
    }

    // What is remembered under the key after the window has come to this place.
    std::optional<LogicalRect> remembered(const char* label, const Bounds& place, std::string_view key) {
        const WebWindow window = create(label);
        // The listener must be there before the move is told, or nobody would hear of it.
        install_overlay_memory_listener(context, window);
        window.set_position(PhysicalPosition{place.x, place.y}).value();
        window.set_size(PhysicalSize{place.width, place.height}).value();
        window.state()->tell(WindowEvent::Kind::moved);
        auto found = memories.cached_window_memory(key);
        // The window goes, so the next call starts with a new one under the same label; the memory
        // stays.
        window.destroy().value();
        return found;
    }

    Workspace workspace{clock};
};

TEST_F(GeometryMemory, KeepsWhereTheUserPutsWindows) {
    struct Case {
        const char* name;
        const char* label;
        const char* phase;
        Bounds place;
        const char* key;
        std::optional<LogicalRect> kept;
    };
    // The order of the rows matters. "before the match" stores x = 8 for a window put at 0, and
    // "over the game" finds that same entry because its own move to {1, 2, 400, 500} is not taken.
    // An empty last column means that nothing was stored under the key.
    const Case cases[] = {
        {"a panel", "overlay-lane", "InProgress", {50, 60, 320, 300}, "overlay-lane", {{50, 60, 320, 300}}},
        {"of another size", "overlay-economy", "InProgress", {5, 6, 900, 300}, "overlay-economy", {}},
        {"a window without a memory", "overlay-minimap", "InProgress", {5, 6, 200, 200}, "overlay-minimap", {}},
        {"the main one", "overlay-main", "Lobby", {7, 8, 430, 620}, "overlay-main", {{7, 8, 430, 620}}},
        {"before the match",
         "overlay-main",
         "GameStart",
         {0, 90, 500, 500},
         "overlay-main:rift:ingame",
         {{8, 90, 500, 500}}},
        {"over the game",
         "overlay-main",
         "InProgress",
         {1, 2, 400, 500},
         "overlay-main:rift:ingame",
         {{8, 90, 500, 500}}},
        {"minimised", "overlay-draft-bp", "ChampSelect", {-32000, -32000, 320, 400}, "overlay-draft-bp", {}},
    };
    for (const Case& c : cases) {
        set_phase(c.phase);
        EXPECT_EQ(remembered(c.label, c.place, c.key), c.kept) << c.name;
    }
}

TEST_F(GeometryMemory, TakesNoMoveOfTheProgramForTheUsers) {
    constexpr Bounds place{50, 60, 320, 300};
    set_phase("InProgress");
    // While a rectangle is held for a label, its moves are put down to the program.
    workspace.hold_workspace_rect("overlay-lane", {1, 2, 3, 4});
    EXPECT_FALSE(remembered("overlay-lane", place, "overlay-lane"));
    workspace.release_workspace_rect("overlay-lane");
    // Once released, the time of the last placement still counts: a move in the same instant is
    // ignored, one 1200 ms later is the user's.
    workspace.note_workspace_placement_time("overlay-lane");
    EXPECT_FALSE(remembered("overlay-lane", place, "overlay-lane"));
    clock.advance(1200ms);
    EXPECT_TRUE(remembered("overlay-lane", place, "overlay-lane"));
}

TEST_F(GeometryMemory, KeepsTheMainOverlaysPlaceInADraftOnlyWhenItIsTheUsersOwn) {
    set_phase("ChampSelect");
    constexpr std::string_view key = "overlay-main:rift:champselect";
    const auto kept = [&](bool manual, const Layout& layout) {
        settings.commit_setting_value("riftPregameManualPlacement", manual).value();
        state.area<OverlayState>().lock()->pregame_layout = layout;
        return remembered("overlay-main", {100, 100, 320, 400}, key).has_value();
    };
    // Three conditions must hold together: placed by hand, floating and expanded. Each refusal
    // breaks one of them. The accepted case comes last, since its entry would make a later refusal
    // look kept.
    EXPECT_FALSE(kept(false, {Layout::Mode::floating, Layout::View::expanded}));
    EXPECT_FALSE(kept(true, {Layout::Mode::docked, Layout::View::expanded}));
    EXPECT_FALSE(kept(true, {Layout::Mode::floating, Layout::View::rail}));
    EXPECT_TRUE(kept(true, {Layout::Mode::floating, Layout::View::expanded}));
}

TEST_F(GeometryMemory, MeasuresTheMayhemPanelAgainstTheGame) {
    {
        // The braces let go of the inner state before the phase is set.
        const auto inner = state.inner.lock();
        // This queue turns the key from rift's into mayhem's, although the map is still 11.
        inner->queue_id = 2400;
        state.area<bridge::TrackedWindow>().lock()->latest =
            WindowInfo{.process_name = "League of Legends.exe", .bounds = {100, 50, 1280, 720}};
    }
    set_phase("GameStart");
    constexpr std::string_view key = "overlay-main:mayhem:ingame";
    EXPECT_FALSE(remembered("overlay-main", {900, 200, 92, 42}, key)) << "folded";
    EXPECT_TRUE(remembered("overlay-main", {900, 200, 380, 440}, key));
    // The game's rectangle is kept beside the panel's, so that the place can be understood
    // relative to the game.
    EXPECT_EQ(memories.reference_viewport(key), (LogicalRect{100, 50, 1280, 720}));
}

}
}
