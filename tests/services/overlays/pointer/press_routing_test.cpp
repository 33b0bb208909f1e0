/*
 * Checks how pointer actions are shared out between the overlay's surfaces and the game. Routing
 * turns a screen point into a point of the page, finds the uppermost surface there and returns
 * whether the action is kept from the game. What the page, a drag or the game has to learn is
 * queued as messages, while the moving position of a drag goes through a WorkspaceDragPointer
 * instead. The fixture puts the messages into words, so that a test can compare their order as one
 * string.
 */
#include "services/overlays/pointer/press_routing.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::overlays {
namespace {

using Kind = PointerAction::Kind;

// The page has half as many pixels as the window that it fills.
const PassiveSurfaceReport report{.session = "s",
                                  .epoch = 1,
                                  .sequence = 1,
                                  .viewport = {640, 360},
                                  .surfaces = {{.id = "below", .rect = {0, 0, 100, 100}},
                                               {.id = "grip", .rect = {50, 50, 150, 150}, .workspace = "live-guidance"},
                                               {.id = "rows",
                                                .rect = {200, 0, 300, 100},
                                                .workspace = "quest-log",
                                                .actions = {{200, 0, 300, 20}, {200, 20, 300, 40}},
                                                .drag_actions = {{200, 50, 300, 70}}},
                                               {.id = "title", .rect = {400, 0, 500, 100}, .drag = true}}};

class Routing : public testing::Test {
protected:
    // At a point of the page
    bool route(Kind kind, int x, int y) { return route({.kind = kind, .x = 100 + 2 * x, .y = 50 + 2 * y}); }
    // Every action brings the current surfaces with it, so a test can take them away in the middle
    // of a press by resetting the pointer.
    bool route(const PointerAction& action) { return routing.route(action, surfaces); }

    // "down grip", "drag live-guidance", "drop", "game press" and the like
    std::string told() {
        // One overload for each kind of message. A drag without a workspace is one of the overlay
        // itself.
        struct Words {
            std::string operator()(std::monostate) const { return "?"; }
            std::string operator()(const SurfaceEvent& event) const {
                const std::string name(event.to_json()["kind"].as_text().value());
                return name + " " + event.surface + (event.is_click ? " click" : "");
            }
            std::string operator()(const DragPress& drag) const { return "drag " + drag.workspace.value_or("overlay"); }
            std::string operator()(const DragRelease& drag) const { return drag.given_up ? "give up" : "drop"; }
            std::string operator()(const GameButton& button) const {
                return button.is_press ? "game press" : "game up";
            }
        };
        std::string text;
        // Taking the messages empties the queue, so each call tells only what has happened since
        // the one before.
        for (const auto& message : routing.take_messages())
            text += (text.empty() ? "" : ", ") + std::visit(Words(), message);
        return text;
    }

    WorkspaceDragPointer pointer;
    PressRouting routing{pointer};
    // The window starts at (100, 50) and has two pixels to each of the page, so page point (60,
    // 60) is (220, 170) on the screen.
    std::shared_ptr<const PassiveSurfaces> surfaces = std::make_shared<PassiveSurfaces>(
        PassiveSurfaces{.report = report, .made_in = {7001, "0x10", {100, 50, 1280, 720}}});
};

TEST_F(Routing, GivesAPressToWhatLiesUnderIt) {
    struct Case {
        const char* name;
        int x, y, to_x, to_y;
        bool kept;
        const char* told;
    };
    // A press stays a click up to 6 page pixels in each direction: from (10, 10) to (16, 16) it is
    // one, to (17, 10) it isn't. On a surface with actions it must also end on the action where it
    // began, so 18 to 22 fails although it is short. An action that can be dragged waits for that
    // limit, and the page gets its "up" before the drag starts.
    const Case cases[] = {
        {"beside everything", 350, 10, 350, 10, false, "game press"},
        {"a surface", 10, 10, 16, 16, true, "down below, up below click"},
        {"moved too far", 10, 10, 17, 10, true, "down below, up below"},
        {"the upper one of two", 60, 60, 60, 60, true, "down grip, drag live-guidance, drop, up grip"},
        {"its edge belongs to the game", 150, 100, 150, 100, false, "game press"},
        {"an action", 210, 10, 210, 10, true, "down rows, up rows click"},
        {"from one action to the next", 210, 18, 210, 22, true, "down rows, up rows"},
        {"between the actions", 210, 45, 210, 45, true, "down rows, drag quest-log, drop, up rows"},
        {"an action that can be dragged", 210, 60, 216, 66, true, "down rows, up rows click"},
        {"and is", 210, 60, 217, 60, true, "down rows, up rows, drag quest-log, drop"},
        {"the title", 410, 10, 410, 10, true, "down title, drag overlay, drop, up title"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(route(Kind::press, c.x, c.y), c.kept) << c.name;
        // A press that goes to the game isn't followed any further, so these cases end with it.
        if (c.kept) {
            route(Kind::move, c.to_x, c.to_y);
            route(Kind::release, c.to_x, c.to_y);
        }
        EXPECT_EQ(told(), c.told) << c.name;
        // A press still owned here would change how the next case is routed.
        EXPECT_FALSE(routing.owns_press()) << c.name;
    }
}

// With no button down, a move tells whether a press at that point would be kept. With another
// button down the answer is no, even over the grip.
TEST_F(Routing, KnowsWhereAPressWouldBeKept) {
    EXPECT_TRUE(route(Kind::move, 60, 60));
    EXPECT_FALSE(route(Kind::move, 350, 10));
    EXPECT_FALSE(route({.x = 220, .y = 170, .other_button_down = true}));
    surfaces.reset();
    EXPECT_FALSE(route(Kind::move, 60, 60));
    EXPECT_FALSE(route(Kind::press, 60, 60));
}

TEST_F(Routing, HandsOverTheNewestPlaceOfADrag) {
    route(Kind::press, 60, 60);
    route(Kind::move, 61, 60);
    route(Kind::move, 90, 70);
    // Moves within a drag add no messages. Only the newest place can be taken, page point (90,
    // 70), which is 100 + 180 = 280 and 50 + 140 = 190 on the screen.
    EXPECT_EQ(pointer.take(), (WorkspaceDragPointer::Position{1, 280, 190}));
    // The press began on a surface, so its release is still kept from the game when the surfaces
    // have gone. The drag ends as given up, and the page still gets its "up".
    surfaces.reset();
    EXPECT_TRUE(route({.kind = Kind::release, .x = 280, .y = 190, .other_button_down = true}));
    EXPECT_EQ(told(), "down grip, drag live-guidance, give up, up grip");
}

TEST_F(Routing, TurnsTheWheelOnlyOverWhatIsNotMerelyDragged) {
    EXPECT_TRUE(route({.kind = Kind::wheel, .x = 220, .y = 170, .wheel = -120}));
    // This is page point (410, 10) on the title, which would keep a press but leaves the wheel to
    // the game and adds no message.
    EXPECT_FALSE(route({.kind = Kind::wheel, .x = 920, .y = 70, .wheel = 120}));
    const auto messages = routing.take_messages();
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_EQ(std::get<SurfaceEvent>(messages[0]).to_json(),
              parsed(R"({"kind": "wheel", "id": "grip", "x": 60.0, "y": 60.0, "delta": -120})"));
}

}
}
