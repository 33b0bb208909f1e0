/*
 * Runs the program on a display of its own beside 300 sleeping processes and prints two tables:
 * the processor load in three states of the companion, and the time from a click on the figure
 * until its text box has the keyboard. The load is taken first without the companion, then with
 * figure and worker, then with the figure alone. The clicks come last, while the figure's window
 * is open.
 */
#include "weigh/companion.hpp"
#include <cstdio>
#include "support/program/started_program.hpp"
#include "weigh/footprint.hpp"

namespace tarnivel::bench {

namespace {

// In percent of one core
double load_for_a_minute(std::uint32_t pid) {
    static_cast<void>(Scope().sleep(30s));  // until what was loaded has settled
    // The footprint covers the child processes too. If it grows by 3 seconds within the minute,
    // the load is 5 percent.
    const double before = footprint_of(pid).processor_sec;
    static_cast<void>(Scope().sleep(60s));
    return (footprint_of(pid).processor_sec - before) / 60 * 100;
}

// From a click on the figure until the text box has the keyboard
std::int64_t ms_until_typing(test::Display& display, test::StartedProgram& program) {
    const std::int64_t clicked = system_clock().unix_ms();
    display.click(1870, 990);
    Json focus;
    // Asking every 10 ms doesn't coarsen the result, since the program itself tells when the focus
    // came. The state is null at first, so it is asked for at least once.
    while (focus["status"] != Json("focused")) {
        static_cast<void>(Scope().sleep(10ms));
        focus = program.invoke("main", "companion_session_get_state")["windowShell"]["inputFocus"];
    }
    // The panel is hidden again so that the next click has to open it anew.
    program.invoke("main", "companion_shell_set_panel_visible",
                   Json::object({{"key", "input_panel"}, {"visible", false}}));
    return focus["focusedAtMs"].as_i64().value_or(0) - clicked;
}

}

void weigh_companion() {
    std::vector<ChildProcess> others;
    // They sleep for an hour, longer than the waits of the load measurements take together, and
    // cost next to nothing themselves.
    for (int i = 0; i < 300; ++i)
        others.push_back(ChildProcess::start_unconnected({.path = "sleep", .arguments = {"3600"}}).value());

    test::Display display(1920, 1080);
    test::Profile profile;
    profile.store_settings(
        Json::object({{"authSession", Json::object({{"token", "t"}, {"user", "Lena"}})}, {"clientLocale", "en-US"}}));
    test::StartedProgram program(profile, display,
                                 {.environment = {{"TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED", "1"}}});
    program.wait_for_main_window();
    const std::uint32_t pid = program.process().pid();
    const auto stop = [&] { program.invoke("main", "companion_presence_native_worker_stop"); };
    // The page starts the worker at a moment that isn't known here. Stopping it before it runs
    // could be undone by that start, so the loop below waits for it first.
    const auto is_working = [&] {
        const Json known = program.invoke("main", "companion_session_get_state");
        return known["session"]["transportContext"]["presenceNativeWorkerStatus"] == Json("running");
    };
    while (!is_working()) static_cast<void>(Scope().sleep(10ms));
    stop();  // the main page has started it
    const double without = load_for_a_minute(pid);

    program.invoke("main", "companion_open_native_window");
    program.invoke("main", "companion_presence_native_worker_start", Json::object({{"refreshWindowCatalog", false}}));
    const double with = load_for_a_minute(pid);
    stop();
    const double figure_alone = load_for_a_minute(pid);
    std::printf(
        "Processor at rest, beside 300 processes     %% of a core\n  %-30s %15.2f\n  %-30s %15.2f\n  %-30s %15.2f\n",
        "without the companion", without, "with its figure", figure_alone, "and the worker", with);

    const std::int64_t first = ms_until_typing(display, program);
    std::vector<std::int64_t> later;
    for (int i = 0; i < 9; ++i) later.push_back(ms_until_typing(display, program));
    // Of the nine later times, the fifth in order is printed. The first is kept apart, so it can't
    // shift that median.
    std::ranges::sort(later);
    std::printf("Click until the text box has the keyboard   ms\n  %-30s %11ld\n  %-30s %11ld\n", "the first time",
                first, "later", later[later.size() / 2]);
}

}
