/*
 * Starts the program on virtual screens of several sizes and compares the widths of its windows,
 * as the desktop lists them, with what the pages themselves take for their width. The page of the
 * main window stays at 1440 by 900 while its window grows or shrinks around it, and the overlay is
 * judged by the ratio of the two. DISPLAY is set first, so that the test's own list of windows is
 * that of the same screen.
 */
#include <gtest/gtest.h>
#include <cmath>
#include "platform/system/windows.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/started_program.hpp"

// Windows are as large as their pages, whatever the desktop wants for texts and the player for the program.
namespace tarnivel::test {
namespace {

// main_width is 1440 times the scale that is left after fitting: 2160 is 1.5 times, 2880 twice. On
// the small screen a text scale of 2 would need 2880 of 1920 pixels, so the window stays at 1728,
// which is 1.2 times.
struct Screen {
    const char* name;
    int width, height;
    const char* text_scale;  // of the desktop
    int percent;             // the player's size of the interface
    int main_width;          // on the screen
    double panel_scale;
};
struct WindowSizes : testing::TestWithParam<Screen> {};

// Gives 0 while no window has this title, so that a comparison fails or is tried again.
int width_of(std::string_view title) {
    const std::vector<DesktopWindow> windows = list_windows().value();
    for (const DesktopWindow& found : windows)
        if (found.title == title) return found.bounds.width;
    return 0;
}

TEST_P(WindowSizes, FitTheirPages) {
    const Screen& screen = GetParam();
    const Display display(screen.width, screen.height);
    setenv("DISPLAY", display.name().c_str(), 1);
    Profile profile;
    profile.store_settings(parsed(fmt::format(
        R"({{"authSession": {{"token": "t"}}, "mainWindowScale": {{"userScalePercent": {}, "autoFit": true}}}})",
        screen.percent)));
    StartedProgram program(profile, display, {.environment = {{"GDK_DPI_SCALE", screen.text_scale}}});
    program.wait_for_main_window();
    EXPECT_TRUE(eventually([&] {
        // A scale such as 1.2 may cost the page a part of its last pixel.
        return program.evaluate("main", "innerWidth === 1440 && [899, 900].includes(innerHeight)") == Json(true);
    })) << program.evaluate("main", "[innerWidth, innerHeight]").to_text();
    EXPECT_EQ(width_of("Tarnivel"), screen.main_width);

    // Waits for a width other than 0, since the ratio below divides by it.
    program.wait_until("overlay-main", "innerWidth");  // made ahead of the first match
    EXPECT_TRUE(eventually([&] {
        const double page = program.evaluate("overlay-main", "innerWidth").as_f64().value_or(1);
        // Pixels are whole numbers, so the ratio may miss the scale by a little.
        return std::abs(width_of("Tarnivel — overlay-main") / page - screen.panel_scale) < 0.01;
    })) << width_of("Tarnivel — overlay-main");
}

TEST(MainWindow, FitsTheMonitorThatIsLeft) {
    Display display(2560, 1440);
    setenv("DISPLAY", display.name().c_str(), 1);
    Profile profile;
    StartedProgram program(profile, display);
    program.wait_for_main_window();
    ASSERT_EQ(width_of("Tarnivel"), 1440);
    // The screen shrinks while the program runs, and the window has to follow without a restart:
    // 1224 is 1440 times 0.85.
    display.become(1366, 768);
    EXPECT_TRUE(eventually([] { return width_of("Tarnivel") == 1224; })) << width_of("Tarnivel");
}

// The names become part of the tests' names, so they have to be unique and made of letters and
// digits.
INSTANTIATE_TEST_SUITE_P(On, WindowSizes,
                         testing::Values(Screen{"LargeTexts", 2560, 1440, "1.5", 100, 2160, 1.5},
                                         Screen{"LargeTextsOnASmallScreen", 1920, 1080, "2", 100, 1728, 1.5},
                                         Screen{"AFineScreenAsItIs", 3840, 2160, "1", 200, 2880, 2}),
                         [](const auto& screen) { return std::string(screen.param.name); });

}
}
