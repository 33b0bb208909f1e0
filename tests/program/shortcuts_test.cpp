#include <gtest/gtest.h>
#include "support/program/started_program.hpp"

namespace tarnivel::test {
namespace {

TEST(Shortcuts, ReachThePagesWhileAGameHasTheKeyboard) {
    Profile profile;
    Display display{1920, 1080};
    StartedProgram program(profile, display, {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "0"}}});
    program.wait_for("main_ready");
    program.evaluate("main", R"(window.heard = [];
        window.tarnivel.listen("tarn:shortcut-triggered", (name) => window.heard.push(name)); true)");
    ASSERT_TRUE(display.grab_keyboard());

    constexpr unsigned long control = 0xffe3, shift = 0xffe1;
    const auto tap = [&](unsigned long key) {
        display.press_key(key);
        display.release_key(key);
    };
    display.press_key(control);
    display.press_key(shift);
    tap('h');
    display.release_key(shift);
    tap('h');
    tap('d');
    display.release_key(control);
    program.wait_until("main", "window.heard.length >= 2");
    EXPECT_EQ(program.evaluate("main", "window.heard.flat().join()"), Json("hide_guidance,nav_next"));
}

}
}
