#include <gtest/gtest.h>
#include "support/notification_area.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

namespace tarnivel::test {
namespace {

// A desktop whose panel starts after the program, as it does when the player logs in.
TEST(Tray, BringsTheWindowBackAndEndsTheProgram) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display);
    program.wait_for_main_window();
    const auto is_visible = [&] { return program.invoke("main", "plugin:window|is_visible") == true; };
    const auto press = [&](unsigned button) {
        display.click(NotificationArea::size / 2, NotificationArea::size / 2, button);
    };

    const NotificationArea area(display.name());
    ASSERT_TRUE(eventually([&] {
        program.invoke("main", "window_minimize");  // to the tray, once there is one
        return !is_visible();
    }));
    ASSERT_TRUE(eventually([&] {
        press(1);
        return is_visible();
    }));

    press(3);
    ASSERT_TRUE(eventually([&] {
        for (const unsigned long key : {0xff57, 0xff0d}) {  // End, Enter: the menu's last item
            display.press_key(key);
            display.release_key(key);
        }
        return !program.process().running();
    }));
    EXPECT_EQ(program.wait_for_end(), 0);
}

}
}
