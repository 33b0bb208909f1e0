#include <X11/Xlib.h>
#include <benchmark/benchmark.h>
#include <algorithm>
#include "platform/system/pointer_hook.hpp"
#include "platform/system/thread_priority.hpp"
#include "support/display.hpp"

// A player's click on the game beside something of the overlay that can be clicked: from the mouse to the game, alone
// and with the program in between. None may be lost.
namespace tarnivel {
namespace {

constexpr int clicks = 1000;
constexpr int edge = 640;  // left of it presses are kept; in the middle of the game

class LeftSide : public PointerGuard {
public:
    bool keeps(const PointerAction& action) override { return !action.passed_on && action.x < edge; }
    void answered() override {}
};

class Game {
public:
    explicit Game(const std::string& name) : display_(XOpenDisplay(name.c_str())) {
        const Window window = XCreateSimpleWindow(display_, DefaultRootWindow(display_), 0, 0, 800, 600, 0, 0, 0);
        XSelectInput(display_, window, ButtonPressMask | ExposureMask);
        XMapRaised(display_, window);
        wait_for(Expose);
    }
    ~Game() { XCloseDisplay(display_); }
    Game(const Game&) = delete;

    void wait_for(int type) {
        XEvent event;
        do XNextEvent(display_, &event);
        while (event.type != type);
    }

private:
    ::Display* display_;
};

// The pointer comes from where presses are kept, or has been elsewhere all the time.
void click_beside(benchmark::State& state, bool with_hook, int from) {
    test::Display display;
    setenv("DISPLAY", display.name().c_str(), 1);
    Game game(display.name());
    LeftSide guard;
    std::unique_ptr<PointerHook> hook;
    TaskPool tasks;
    if (with_hook) {
        hook = PointerHook::open().value();
        tasks.start("pointer hook", [&](const Scope& scope) {
            const TimeCriticalThread first;
            static_cast<void>(hook->serve(scope, guard));
        });
    }
    std::vector<double> took;
    for (auto _ : state) {
        for (int i = 0; i < clicks; ++i) {
            display.move_pointer(from, 400);
            static_cast<void>(Scope().sleep(6ms));
            display.move_pointer(edge + 1, 400);
            const TimePoint start = system_clock().now();
            display.press();
            game.wait_for(ButtonPress);  // forever, were it lost
            took.push_back(std::chrono::duration<double, std::micro>(system_clock().now() - start).count());
            display.release();
        }
    }
    std::ranges::sort(took);
    state.counters["median_us"] = took[took.size() / 2];
    state.counters["p99_us"] = took[took.size() * 99 / 100];
}

void register_all() {
    const auto add = [](const char* name, bool with_hook, int from) {
        benchmark::RegisterBenchmark(name, click_beside, with_hook, from)
            ->Unit(benchmark::kMillisecond)
            ->Iterations(1)
            ->UseRealTime();
    };
    add("ClickOnTheGame/alone", false, edge + 100);
    add("ClickOnTheGame/beside_a_grip", true, edge + 100);
    add("ClickOnTheGame/coming_from_a_grip", true, edge - 1);
}
const bool registered = (register_all(), true);

}
}
