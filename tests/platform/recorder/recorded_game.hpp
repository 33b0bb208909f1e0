/*
 * Gives recorder tests a virtual display, a scripted game window on it and a request that records
 * this window without sound. The display is shared by a program's tests, while each test has its
 * own folder and window. A test takes `request()`, may alter it, and changes the picture with
 * `fill`.
 */
#pragma once
#include <gtest/gtest.h>
#include "platform/recorder/messages.hpp"
#include "platform/system/windows.hpp"
#include "support/display.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recorder {

// A game that shows one colour, to be recorded to `video`
struct RecordedGame : testing::Test {
    // Child processes inherit the variable, so it has to be set before a test starts a worker.
    static void SetUpTestSuite() { ::setenv("DISPLAY", screen().name().c_str(), 1); }
    static test::Display& screen() {
        static test::Display display(800, 600);
        return display;
    }

    StartRequest request() const {
        StartRequest request{
            .session_id = "s", .output_path = video, .output_width = 320, .output_height = 240, .fps = 30};
        request.audio_preference = AudioCapturePreference::disabled;
        request.preferred_routes = {CaptureRouteMode::own_pictures};
        // The window manager lists a window a little after it was shown.
        EXPECT_TRUE(test::eventually([&] {
            const auto windows = list_windows().value();
            const auto found = std::ranges::find_if(
                windows, [](const DesktopWindow& window) { return window.title.starts_with("League of Legends"); });
            if (found != windows.end()) request.target_hwnd = found->id;
            return found != windows.end();
        }));
        return request;
    }

    // The lowest byte goes first: 0x2040E0 is shown as E0, 40, 20, which is blue, green, red.
    void fill(std::uint32_t colour) {
        const auto value = [&](int shift) { return static_cast<std::uint8_t>(colour >> shift); };
        game->show(1, 1, std::array{value(0), value(8), value(16)});
    }

    test::TemporaryFolder folder;
    // Initialized from `folder`, so it must be declared after it. Nothing here makes the folder
    // `new`.
    const std::filesystem::path video = folder.path() / "new" / "video.mp4";
    // Optional, so that a test can close the window in the middle of a recording.
    std::optional<test::ScriptedGameWindow> game{std::in_place, Bounds{0, 0, 640, 480}};
};

}
