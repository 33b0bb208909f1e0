/*
 * Checks the lookup of a target window and the recording capability report against a scripted
 * window on a test display. The window is found by its title, its id is turned into text, and that
 * text goes first to resolve_target_window and then to capture_capability_report. Minimising comes
 * last, because the report that allows a start needs the window open.
 */
#include "services/recording/video/capture_capabilities.hpp"
#include <gtest/gtest.h>
#include "services/recording/video/target_window.hpp"
#include "support/display.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/patience.hpp"

namespace tarnivel::recording {
namespace {

std::optional<DesktopWindow> game_window() {
    const auto windows = list_windows().value();
    for (const DesktopWindow& window : windows)
        if (window.title.starts_with("League of Legends")) return window;
    return {};
}

TEST(CaptureCapabilities, SayWhetherTheGameCanBeRecordedNow) {
    const test::Display screen(800, 600);
    ::setenv("DISPLAY", screen.name().c_str(), 1);
    test::ScriptedGameWindow game({10, 20, 641, 480});
    ASSERT_TRUE(test::eventually([] { return game_window().has_value(); }));
    const WindowId id = game_window()->id;

    // Hexadecimal with a capital prefix and blanks around it, and decimal with a plus sign, must
    // both give the same id.
    for (const std::string& text : {fmt::format(" 0X{:X} ", id), fmt::format("+{}", id)}) {
        const auto window = resolve_target_window(text);
        ASSERT_TRUE(window) << text;
        EXPECT_EQ(window->handle, id);
        EXPECT_EQ(window->monitor, 1);
        EXPECT_NE(window->process_id, 0);
        EXPECT_EQ(window->client_width, 641);
        EXPECT_TRUE(window->visible && !window->minimized);
    }
    for (const char* text : {"", "0x", "+", "-", "0", "0x0", "12abc", "-5", "99999999999999999999"})
        EXPECT_EQ(resolve_target_window(text).error().text(), "target_window_handle_invalid") << text;

    // Adding 2^32 leaves the low 32 bits as they were, so a lookup that cut the handle to 32 bits
    // would find the game by mistake.
    const std::string handle = fmt::format("0x{:x}", id), beyond = fmt::format("{}", id + (WindowId{1} << 32));
    struct Case {
        std::optional<std::string_view> window;
        Json reason;
        std::string_view backend;
    };
    const auto expect = [](const Case& c) {
        const Json report = capture_capability_report(c.window);
        EXPECT_EQ(report["reason"], c.reason) << report.to_text();
        EXPECT_EQ(report["canStart"], c.reason.is_null());
        EXPECT_EQ(report["selectedBackend"].as_text(), c.backend);
        EXPECT_EQ(report["supported"], true);
    };
    expect({handle, nullptr, "windows_graphics_capture_game_window"});
    expect({std::nullopt, "target_window_unavailable", "unselected"});
    expect({beyond, "target_window_invalid", "unselected"});
    game.minimise();
    // The window list may lag behind the request, so the report waits until the list shows the
    // change.
    ASSERT_TRUE(test::eventually([&] { return game_window()->minimized; }));
    expect({handle, "target_window_minimized", "unselected"});
}

}
}
