/*
 * Moves and presses the pointer of a display made for the test and checks that one reader, made
 * beforehand, tells each new state. DISPLAY is set before the reader is made; where it names no
 * display, the reader returns nothing.
 */
#include "platform/system/pointer.hpp"
#include <gtest/gtest.h>
#include "support/display.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

TEST(Pointer, IsSeenWhereverItIs) {
    test::Display display;
    const test::Variable variable("DISPLAY", display.name());
    const PointerReader read = watch_pointer();
    display.move_pointer(300, 200);
    EXPECT_EQ(read(), (PointerState{300, 200}));
    display.press();
    display.move_pointer(301, 250);
    EXPECT_EQ(read(), (PointerState{301, 250, true}));
    display.release();
    EXPECT_EQ(read(), (PointerState{301, 250}));
}

TEST(Pointer, IsUnknownWithoutADisplay) {
    const test::Variable variable("DISPLAY", ":none");
    EXPECT_EQ(watch_pointer()(), std::nullopt);
}

}
}
