/*
 * Captures a scripted game window on an X display of the tests' own and compares the result, pixel
 * by pixel, with the picture the game was told to show. Each pixel of that picture encodes its
 * place, so a shifted or wrongly cut region can't pass. The display is shared by all tests, while
 * the game window and the capture state are fresh for each CaptureTest. X answers late, so changes
 * to windows are awaited with eventually instead of being checked at once.
 */
#include "platform/capture/capture.hpp"
#include <gmock/gmock.h>
#include <xcb/xcb.h>
#include "platform/capture/own_picture_session.hpp"
#include "platform/system/linux/x_connection.hpp"
#include "support/display.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/patience.hpp"

namespace tarnivel {
namespace {

using test::eventually;

// Rows lie without gaps, three bytes a pixel in the order blue, green, red. The bytes 00 00 FF
// give 0xFF0000.
std::uint32_t colour_at(const BgrFrame& frame, int x, int y) {
    const auto* at = &frame.pixels[3 * (static_cast<std::size_t>(y) * static_cast<std::size_t>(frame.width) +
                                        static_cast<std::size_t>(x))];
    return std::uint32_t{at[2]} << 16 | std::uint32_t{at[1]} << 8 | at[0];
}

// A red window that no window manager looks after, above all others like an overlay panel
class Panel {
public:
    explicit Panel(const Bounds& place) : display_(XConnection::open().value()) {
        // xcb takes the values in the order of the mask's bits: first the background, then
        // override_redirect, which keeps window managers away.
        const std::uint32_t values[] = {0xFF0000, true};
        const xcb_window_t window = ::xcb_generate_id(display_.get());
        ::xcb_create_window(display_.get(), XCB_COPY_FROM_PARENT, window, display_.root(),
                            static_cast<std::int16_t>(place.x), static_cast<std::int16_t>(place.y),
                            static_cast<std::uint16_t>(place.width), static_cast<std::uint16_t>(place.height), 0,
                            XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT,
                            XCB_CW_BACK_PIXEL | XCB_CW_OVERRIDE_REDIRECT, values);
        ::xcb_map_window(display_.get(), window);
        // xcb gathers requests in a buffer, so they have to be sent before anybody waits for the
        // red.
        display_.finish();
    }

private:
    // X destroys a client's windows when it disconnects, so the panel lasts as long as this
    // connection.
    XConnection display_;
};

// Each pixel tells its place.
BgrFrame numbered_picture(int width, int height) {
    // Pixel 700, 300 gets the bytes 188, 44 and 64 + 2 + 16 = 82. At 1280 by 720 the third byte,
    // red, is at most 64 + 4 + 32 = 100, so no pixel looks like the panel's 0xFF0000. Places stay
    // distinct up to 4096 by 3072.
    BgrFrame frame{width, height, {}};
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (const int value : {x % 256, y % 256, 64 + x / 256 + 16 * (y / 256)})
                frame.pixels.push_back(static_cast<std::uint8_t>(value));
    return frame;
}

struct CaptureTest : testing::Test {
    // Must come before any connection that finds its display through the environment.
    static void SetUpTestSuite() { ::setenv("DISPLAY", screen().name().c_str(), 1); }
    static test::Display& screen() {
        static test::Display display(1400, 900);
        return display;
    }

    CaptureTest() {
        // Sessions outlive a single capture, and without this FollowsTheWindow could find one
        // already there instead of "created".
        reset_region_capture_state();
        game.show(picture.width, picture.height, picture.pixels);
        // The window is ready once it is listed under its title and its handle is accepted.
        EXPECT_TRUE(eventually([&] {
            const auto windows = list_windows();
            for (const DesktopWindow& window : *windows)
                if (window.title == "League of Legends (TM) Client") handle = fmt::format("{:#x}", window.id);
            return !handle.empty() && parse_window_handle(handle);
        }));
    }

    const BgrFrame picture = numbered_picture(1280, 720);
    test::ScriptedGameWindow game{{50, 40, 1280, 720}};
    std::string handle;
};

TEST_F(CaptureTest, ShowsTheGameUnderOurPanels) {
    const Panel panel({500, 300, 400, 200});
    // Counted from the game's content, which starts at 50, 40, so on the screen this is 450 to
    // 1050 by 240 to 540. The panel lies wholly within, and a picture taken from the screen would
    // show its red.
    const ClientRegion middle{400, 200, 600, 300};
    for (const bool composited : {false, true}) {
        if (composited) screen().start_compositor();
        // A compositor has to draw the screen first, so wait until the panel is really to be seen
        // over the game.
        EXPECT_TRUE(eventually([] { return screen().colour_at(600, 400) == 0xFF0000; }));
        for (const std::string_view backend : {"", "wgc_window", "bitblt_client_dc"}) {
            const auto captured = capture_window_region(handle, middle, backend);
            ASSERT_TRUE(captured) << captured.error().message;
            EXPECT_TRUE(captured->frame == crop_frame(picture, middle)) << backend << composited;
            EXPECT_EQ(captured->backend_used, backend.empty() ? "wgc_window" : backend);
            EXPECT_FALSE(used_fallback(captured->report));
        }
        if (composited) screen().stop_compositor();
    }
    EXPECT_EQ(capture_diagnostics_snapshot().to_json()["captureRoute"], "wgc_borderless");

    // Here the place is counted from the screen's corner, and 500, 300 is where the panel begins.
    const auto seen = capture_display({500, 300, 10, 10});
    ASSERT_TRUE(seen) << seen.error().message;
    EXPECT_EQ(colour_at(*seen, 5, 5), 0xFF0000) << "the screen has the panel";
}

TEST_F(CaptureTest, CutsRegionsToTheContent) {
    // The region reaches from -10 to 10 both ways, and the part from 0 to 10 is left.
    const auto corner = capture_window_frame(handle, ClientRegion{-10, -10, 20, 20});
    ASSERT_TRUE(corner) << corner.error().message;
    EXPECT_TRUE(*corner == crop_frame(picture, {0, 0, 10, 10}));
    const auto failure = [&](const ClientRegion& region) { return capture_window_frame(handle, region).error(); };
    // Columns end at 1279, so a region that starts at 1280 shares nothing with the content.
    EXPECT_EQ(failure({1280, 0, 10, 10}).message, "requested client region is outside the client bounds");
    EXPECT_EQ(failure({0, 0, 0, 10}).message, "requested client region is empty");
    EXPECT_EQ(failure({0, 0, 0, 10}).status, CaptureStatus::client_rect_empty);
}

TEST_F(CaptureTest, FollowsTheWindow) {
    // A failed capture gives its message in place of the action, which then shows in the failed
    // comparison.
    const auto session = [&] {
        const auto captured = capture_window_region(handle);
        return captured ? captured->report.own_picture_session["action"] : Json(captured.error().message);
    };
    EXPECT_EQ(session(), "created");
    EXPECT_EQ(session(), "reused");

    // Moves and shrinks the window at once. The game doesn't scale its picture, so the upper left
    // part of it remains.
    game.move({100, 60, 640, 360});
    EXPECT_TRUE(eventually([&] {
        const auto frame = capture_window_frame(handle);
        return frame && frame->width == 640 && *frame == crop_frame(picture, {0, 0, 640, 360});
    }));
    game.minimise();
    EXPECT_TRUE(eventually([&] {
        const auto frame = capture_window_frame(handle);
        return !frame && frame.error().status == CaptureStatus::window_minimized;
    }));
    EXPECT_EQ(parse_window_handle(handle).error().message, fmt::format("window {} is minimized", handle));
}

TEST_F(CaptureTest, CostsTheGameNothingOnceNobodyLooks) {
    ManualClock clock;
    OwnPictureSession session(clock);
    CaptureReport report;
    const CaptureTarget target = parse_window_handle(handle).value();
    // Twelve seconds pass in all, four after each capture, and the session stays open, because
    // each capture starts the wait anew.
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(session.capture(target, {0, 0, 100, 100}, report));
        // If time moved on before the session began to wait, that wait would miss the four
        // seconds.
        EXPECT_TRUE(clock.wait_for_sleepers(1));
        clock.advance(4s);
        EXPECT_TRUE(session.is_open());
    }
    // Now five seconds have passed since the last capture, and the session closes by itself.
    clock.advance(1s);
    EXPECT_TRUE(eventually([&] { return !session.is_open(); }));
    EXPECT_TRUE(session.capture(target, {0, 0, 100, 100}, report));
    // The session opened again after closing once, so this is its second generation.
    EXPECT_EQ(report.own_picture_session["generation"], 2);
}

TEST(OwnPictures, EndWithTheirWindow) {
    // This test belongs to another suite, for which nobody else sets the display. It makes its own
    // game window so that it can end it halfway.
    CaptureTest::SetUpTestSuite();
    auto game = std::make_unique<test::ScriptedGameWindow>(Bounds{0, 0, 300, 200});
    const auto windows = list_windows();
    const auto window = std::ranges::find(*windows, "League of Legends (TM) Client", &DesktopWindow::title);
    ASSERT_NE(window, windows->end());
    const auto pictures = own_pictures_of(window->id).value();
    EXPECT_TRUE(pictures->take());
    game.reset();
    // The news that the window is gone arrives late, so a picture may still be had for a moment.
    EXPECT_TRUE(eventually([&] { return !pictures->take(); }));
    EXPECT_EQ(pictures->take().error().cause(), nothing_shown);
}

TEST_F(CaptureTest, ReadsHandles) {
    const WindowId id = parse_window_handle(handle)->hwnd;
    // An id of 0x2a would be written " 0x2a ", "0X2A", "+42" and "42", and each must come back as
    // "0x2a". A text that is refused yields an empty target, so it fails the comparison and is
    // named.
    for (const std::string& text :
         {fmt::format(" {:#x} ", id), fmt::format("0X{:X}", id), fmt::format("+{}", id), fmt::format("{}", id)})
        EXPECT_EQ(parse_window_handle(text).value_or(CaptureTarget()).hwnd_text, handle) << text;
    // Signs or prefixes without digits, negative numbers and words are refused, and the message
    // repeats the text with its spaces.
    for (const std::string text : {"", "0x", "+", "-5", "0x-1", " window "}) {
        const auto failure = capture_window_region(text).error();
        EXPECT_EQ(failure.status, CaptureStatus::invalid_hwnd);
        EXPECT_EQ(failure.message, "invalid hwnd: " + text);
    }
    // Reads well as a number, but no window has it, hence the other message.
    EXPECT_EQ(parse_window_handle("0x7").error().message, "window handle is not valid: 0x7");
}

}
}
