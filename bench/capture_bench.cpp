/*
 * Times capture_window_region() on a plain X11 window of 1920 by 1080, for two sizes of region. A
 * test display is started, DISPLAY is pointed to it, and GameWindow connects there and waits until
 * its window is shown.
 */
#include <X11/Xlib.h>
#include <benchmark/benchmark.h>
#include "platform/capture/capture.hpp"
#include "support/display.hpp"

// What a look at a part of the game's window costs, many times a second during some matches. The game must not feel it.
namespace tarnivel {
namespace {

class GameWindow {
public:
    GameWindow() : display_(XOpenDisplay(nullptr)) {
        window_ = XCreateSimpleWindow(display_, DefaultRootWindow(display_), 0, 0, 1920, 1080, 0, 0, 0x1F4F9F);
        XStoreName(display_, window_, "game");
        XSelectInput(display_, window_, ExposureMask);
        XMapRaised(display_, window_);
        // Mapping is asynchronous; the first Expose tells that the window is visible and can be
        // captured.
        XEvent event;
        do XNextEvent(display_, &event);
        while (event.type != Expose);
    }
    ~GameWindow() { XCloseDisplay(display_); }
    GameWindow(const GameWindow&) = delete;
    std::string handle() const { return fmt::format("{:#x}", window_); }

private:
    ::Display* display_;
    Window window_;
};

void captured_region(benchmark::State& state) {
    const test::Display display(1920, 1080);
    // Must come before GameWindow, whose XOpenDisplay(nullptr) takes the display's name from this
    // variable.
    setenv("DISPLAY", display.name().c_str(), 1);
    // Declared after the display, so its connection closes first.
    const GameWindow game;
    reset_region_capture_state();
    const ClientRegion region{100, 500, static_cast<int>(state.range(0)), static_cast<int>(state.range(1))};
    for (auto _ : state)
        if (const auto captured = capture_window_region(game.handle(), region); !captured)
            return state.SkipWithError(captured.error().message.c_str());
}

BENCHMARK(captured_region)->Args({645, 344})->Args({1820, 580})->Unit(benchmark::kMillisecond)->UseRealTime();

}
}
