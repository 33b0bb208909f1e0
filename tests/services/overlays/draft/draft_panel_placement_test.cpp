/*
 * Moves the draft team panel between the main overlay and a window of its own, by request and by
 * dragging, and drags and resizes the main overlay too. The fixture stands for a signed-in user in
 * a draft on map 11, with both windows visible. Pointer places are laid out in advance and read
 * one by one by the drag, which runs as a task; its clock jumps over each wait, so a drag takes no
 * real time. What a drag has done is then read from the settings and the window positions.
 */
#include "services/overlays/draft/draft_panel_placement.hpp"
#include <deque>
#include "services/bridge/bridge_inner.hpp"
#include "services/overlays/draft/pregame_gestures.hpp"
#include "services/overlays/overlay_test.hpp"
#include "support/parsed.hpp"

namespace tarnivel::overlays {
namespace {

// Indices of the panels as the placement calls take them.
constexpr int bp = 0, team = 3;

// Whoever waits finds that the time has passed.
struct HastyClock : ManualClock {
    void wait(std::unique_lock<std::mutex>&, std::condition_variable_any&, TimePoint deadline,
              const std::stop_token&) override {
        // Moves the time right to the deadline instead of blocking.
        advance(deadline - now());
    }
};

struct DraftPanelPlacement : OverlayTest {
    DraftPanelPlacement() {
        managed.lend(drags);
        settings.commit_setting_value("authSession", parsed(R"({"token":"t"})")).value();
        set_phase("ChampSelect");
        state.inner.lock()->map_id = 11;
        // Main now covers x 100 to 500 and y 100 to 700, the panel's window x 1000 to 1320 and y
        // 100 to 500. The pointer places in the tests rely on that.
        main.set_position(PhysicalPosition{100, 100}).value();
        own.set_position(PhysicalPosition{1000, 100}).value();
        main.show().value();
        own.show().value();
    }

    // Gives the new value of the panel's switch as text, or the error, so that both can be
    // compared in one line.
    std::string place(const WebWindow& caller, int panel, bool standalone) {
        const auto placed = place_draft_team_panel(context, caller, panel, standalone);
        return placed ? std::string((*placed)[panel == team ? "draftTeamStandalone" : "draftBpStandalone"].to_text())
                      : placed.error().text();
    }
    bool is_standalone() const { return settings.document()["overlayToggles"]["draftTeamStandalone"] == Json(true); }

    // From a press on the window, through these places of the pointer, to a release at the last one.
    void follow(std::vector<PointerState> places, const std::function<Result<>()>& begin) {
        *steps.lock() = {places.begin(), places.end()};
        // The places must be laid out before this, since the beginning of a drag already reads the
        // pointer.
        begin().value();
        while (!drag_tasks.running().empty()) std::this_thread::sleep_for(1ms);
    }
    void drag(const WebWindow& window, std::vector<PointerState> places) {
        follow(std::move(places), [&] { return begin_draft_panel_drag(context, window, team); });
    }
    // One place for each reading; once they are used up the pointer counts as unavailable.
    std::optional<PointerState> next_step() {
        const auto left = steps.lock();
        if (left->empty()) return {};
        const PointerState step = left->front();
        left->pop_front();
        return step;
    }

    WebWindow main = create("overlay-main", {0, 0, 400, 600});
    WebWindow own = create("overlay-draft-team", {0, 0, 320, 400});
    Guarded<std::deque<PointerState>> steps;
    // Clock, pool and drags build on one another, and the reader takes from steps, so they have to
    // be declared in this order.
    HastyClock drag_clock;
    TaskPool drag_tasks{drag_clock};
    WindowDrags drags{{application, state, settings, drag_tasks},
                      [this]() -> PointerReader { return [this] { return next_step(); }; }};
};

TEST_F(DraftPanelPlacement, ChangesOnlyAtTheWishOfTheOneThatHasThePanel) {
    // The team panel's window may speak for its own panel only, and just to go back. The main
    // overlay may just send a panel out.
    EXPECT_EQ(place(own, bp, false), "draft_panel_window_only");
    EXPECT_EQ(place(own, team, true), "invalid_draft_team_placement");
    EXPECT_EQ(place(main, team, false), "invalid_draft_team_placement");
    EXPECT_EQ(place(main, team, true), "true");
    EXPECT_EQ(place(main, team, true), "true") << "there already";
    main.hide().value();
    // With the main overlay hidden there is no place to go back to.
    EXPECT_EQ(place(own, team, false), "draft_team_main_window_hidden");
    EXPECT_EQ(place(main, bp, true), "draft_team_not_visible");
    main.show().value();
    EXPECT_EQ(place(own, team, false), "false");
    // After the draft the same request is refused, though both windows are still visible.
    set_phase("InProgress");
    EXPECT_EQ(place(main, team, true), "draft_team_not_visible");
}

TEST_F(DraftPanelPlacement, ComesOutWhereItIsDropped) {
    constexpr PointerState press{150, 150, true};
    struct Case {
        const char* name;
        std::vector<PointerState> places;
        bool comes_out = false;
    };
    // Only the last case may change the switch, so it has to stay last: the ones before it each
    // expect the panel still inside. The click moves 9 pixels, which isn't enough for a drag. 300,
    // 300 lies in the main overlay, 900, 300 beside it. In the third case the fourth field calls
    // the drag off, and the drop that follows doesn't count.
    const Case cases[] = {
        {"a click", {press, press, {159, 150}}},
        {"dropped on the main overlay", {press, {900, 300, true}, {300, 300}}},
        {"given up", {press, {900, 300, true}, {900, 300, true, true}, {900, 300}}},
        {"dropped outside", {press, {900, 300, true}, {900, 300}}, true},
    };
    for (const Case& c : cases) {
        drag(main, c.places);
        EXPECT_EQ(is_standalone(), c.comes_out) << c.name;
    }
    // Coming out also leaves a remembered place for the new window.
    EXPECT_TRUE(memories.cached_window_memory("overlay-draft-team"));

    const auto refused = [&](std::deque<PointerState> places) {
        *steps.lock() = std::move(places);
        const auto begun = begin_draft_panel_drag(context, main, team);
        return begun ? "begun" : begun.error().text();
    };
    // In turn: the button isn't down, the press is at x 50 and so left of the main overlay, and
    // there is no pointer to read.
    EXPECT_EQ(refused({{150, 150}}), "draft_team_drag_not_pressed");
    EXPECT_EQ(refused({{50, 150, true}}), "draft_team_drag_not_pressed");
    EXPECT_EQ(refused({}), "cursor_unavailable");
}

TEST_F(DraftPanelPlacement, GoesBackWhenItIsDroppedOnTheMainOverlay) {
    ASSERT_EQ(place(main, team, true), "true");
    constexpr PointerState press{1010, 110, true};
    // The pointer goes 100 right and 50 down, and so does the window, from 1000, 100 to 1100, 150.
    // It is dropped beside the main overlay and therefore stays on its own.
    drag(own, {press, {1110, 160, true}, {1110, 160}});
    EXPECT_TRUE(is_standalone());
    EXPECT_EQ(own.outer_position().value(), (PhysicalPosition{1100, 150}));
    // The press has to hit the window where the first drag left it; 200, 200 is then inside the
    // main overlay.
    drag(own, {{1110, 160, true}, {200, 200, true}, {200, 200}});
    EXPECT_FALSE(is_standalone());
}

TEST_F(DraftPanelPlacement, MovesAndResizesTheMainOverlay) {
    // From the press to the release the pointer goes 20 right and 20 down; the detour through 160,
    // 130 leaves no trace.
    const std::vector<PointerState> places{{150, 150, true}, {160, 130, true}, {170, 170}};
    follow(places, [&] { return begin_rift_pregame_drag(context, main, {}); });
    EXPECT_EQ(main.outer_position().value(), (PhysicalPosition{120, 120}));

    state.inner.lock()->queue_id = 2400;
    // The same path now adds 20 to width and height, from 400 by 600 to 420 by 620, and the
    // position stays.
    follow(places, [&] { return begin_mayhem_pregame_gesture(context, main, "resize"); });
    EXPECT_EQ(main.outer_position().value(), (PhysicalPosition{120, 120}));
    EXPECT_EQ(main.outer_size().value(), (PhysicalSize{420, 620}));
}

}
}
