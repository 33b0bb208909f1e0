/*
 * Checks where the pool queue panel goes beside the client and what becomes of a place the player
 * drags it to. The geometry test feeds fixed rectangles to the calculation. The window tests run
 * passes through place(), move the window in between and compare its position with the stored
 * setting. A pass reads the fixture's pointer, so the button has to be set before place() is
 * called.
 */
#include "services/overlays/draft/pool_queue_window.hpp"
#include "services/bridge/game_window.hpp"
#include "services/overlays/overlay_test.hpp"
#include "services/overlays/places/monitor_areas.hpp"
#include "support/full_disk.hpp"
#include "support/parsed.hpp"

namespace tarnivel::overlays {
namespace {

TEST(PoolQueueGeometry, StaysClearOfTheClientsMiddle) {
    // Both wide and at_right end at x = 1920, so the panel can only go inside them, at x = 1592.
    // That is 1272 pixels into the 1600 of wide, but just 696 into the 1024 of at_right, too near
    // the middle.
    constexpr LogicalRect work{0, 0, 1920, 1040}, client{100, 100, 1024, 576}, at_right{896, 100, 1024, 576},
        wide{320, 0, 1600, 900};
    struct Case {
        const char* name;
        LogicalRect client;
        std::optional<LogicalPosition> position;
        PoolQueuePanel panel;
        std::optional<LogicalRect> place;
    };
    const PoolQueuePanel usual{.height = 300};
    // Beside the client is 12 pixels off its right edge and below its top: 100 + 1024 + 12 = 1136
    // and 100 + 12 = 112. The panel keeps 8 pixels from the edge of the work area: 1920 - 320 - 8
    // = 1592 and 1040 - 300 - 8 = 732.
    const Case cases[] = {
        {"beside the client", client, {}, usual, LogicalRect{1136, 112, 320, 300}},
        {"folded", client, {}, {.collapsed = true, .scale = 1.2, .height = 300}, LogicalRect{1136, 112, 384, 41}},
        {"where the player wants it", client, LogicalPosition{20, 500}, usual, LogicalRect{20, 500, 320, 300}},
        {"kept on the screen", client, LogicalPosition{1900, 1000}, usual, LogicalRect{1592, 732, 320, 300}},
        {"not over the middle", client, LogicalPosition{500, 300}, usual, LogicalRect{1136, 112, 320, 300}},
        {"inside a wide client", wide, {}, usual, LogicalRect{1592, 12, 320, 300}},
        {"no room at all", at_right, {}, usual, {}},
    };
    for (const Case& c : cases) EXPECT_EQ(pool_queue_geometry(c.client, work, c.position, c.panel), c.place) << c.name;
}

struct PoolQueue : OverlayTest {
    PoolQueue() {
        state.area<bridge::TrackedWindow>().lock()->latest = WindowInfo{.handle = "0x2a",
                                                                        .process_name = "LeagueClientUx.exe",
                                                                        .is_foreground = true,
                                                                        .bounds = {100, 100, 640, 400}};
    }
    void place(std::string_view changes = "{}") {
        panel.place_pool_queue_window(
            changed(parsed(R"({"queue": true, "collapsed": false, "scale": 1.0, "dragAllowed": true})"), changes), 200);
    }
    // Dereferences the lookup, so place() must have made the window before.
    WebWindow window() const { return *application.window("overlay-bp-queue"); }
    Json saved() const { return settings.document()["bpPoolQueuePosition"]; }

    PointerState pointer;
    PoolQueueWindow panel{context, [this]() -> PointerReader { return [this] { return pointer; }; }};
};

TEST_F(PoolQueue, StaysWhereThePlayerLetsGoOfIt) {
    place();
    ASSERT_EQ(window().is_visible(), true);
    EXPECT_EQ(window().is_click_through(), false);

    // While the button is down a pass neither corrects nor saves, not even at 300, over the
    // client's middle.
    pointer.primary_down = true;
    for (const int x : {900, 300, 700}) {
        window().set_position(PhysicalPosition{x, 150}).value();
        place();
        EXPECT_EQ(window().outer_position(), (PhysicalPosition{x, 150})) << "it was pulled from his hand";
    }
    EXPECT_TRUE(saved().is_null());
    pointer.primary_down = false;
    place();
    EXPECT_EQ(saved(), parsed(R"({"x": 700.0, "y": 150.0})"));
    EXPECT_EQ(window().outer_position(), (PhysicalPosition{700, 150}));

    window().set_position(PhysicalPosition{300, 150}).value();
    place();
    EXPECT_EQ(window().outer_position(), (PhysicalPosition{700, 150})) << "that was the client's middle";
    place(R"({"queue": false})");
    EXPECT_EQ(window().is_visible(), false);
}

TEST_F(PoolQueue, StaysThereOnAFullDisk) {
    place();
    {
        // The disk is full in this block only, so the pass after it has to keep the window there
        // and save its place.
        const test::FullDisk full;
        window().set_position(PhysicalPosition{700, 150}).value();
        place();
    }
    place();
    EXPECT_EQ(window().outer_position(), (PhysicalPosition{700, 150}));
    EXPECT_EQ(saved(), parsed(R"({"x": 700.0, "y": 150.0})"));
}

}
}
