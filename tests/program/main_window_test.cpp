/*
 * Drags the main window by its header with a simulated pointer and checks that it follows while
 * the button is held, but stays where it is after a short click.
 */
#include <gtest/gtest.h>
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

namespace tarnivel::test {
namespace {

TEST(MainWindow, MovesByItsHeaderWhileTheButtonIsHeld) {
    Profile profile;
    Display display(1920, 1080);
    StartedProgram program(profile, display);
    program.wait_for_main_window();
    const auto place = [&] { return program.evaluate("main", "[screenX, screenY]"); };
    const Json before = place();
    const int x = static_cast<int>(before[0].as_f64().value()) + 900;
    const int y = static_cast<int>(before[1].as_f64().value()) + 28;

    display.click(x, y);  // a tap is over before the page can ask for anything
    EXPECT_TRUE(Scope().sleep(500ms));
    display.move_pointer(x + 40, y + 30);
    EXPECT_TRUE(Scope().sleep(500ms));
    EXPECT_EQ(place(), before);

    display.move_pointer(x, y);
    display.press();
    // Each round visits two places one pixel apart, so that the pointer really moves however often
    // this is repeated.
    EXPECT_TRUE(eventually([&] {
        display.move_pointer(x + 39, y + 30);
        display.move_pointer(x + 40, y + 30);
        return place() != before;
    }));
    display.release();
}

}
}
