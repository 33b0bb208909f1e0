/*
 * Lets the program idle in a scripted lobby for a minute and prints the load of all its processes,
 * that of its main process alone, and the threads of the main process that woke up or ran. The
 * kernel's counters only grow, so everything is read once before the pause and once after it, and
 * the differences are what counts. Threads are matched between the two readings by their id.
 */
#include "weigh/lobby.hpp"
#include <cstdio>
#include <filesystem>
#include <map>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "support/evening/scripted_evening.hpp"
#include "support/program/started_program.hpp"
#include "weigh/footprint.hpp"

namespace tarnivel::bench {

namespace {

// Has to agree with the 60s that weigh_lobby sleeps between its readings, since the differences
// are divided by it.
constexpr double seconds = 60;

// As read, both are totals since the thread began. In the list that is printed, wakes is a rate
// per second, while ticks is the sum over the minute.
struct Thread {
    std::string name;
    double wakes = 0, ticks = 0;
};

// How often each thread of the program had to wait so far, and for how long it ran
std::map<std::string, Thread> threads_of(std::uint32_t pid) {
    std::map<std::string, Thread> found;
    for (const auto& task : std::filesystem::directory_iterator(fmt::format("/proc/{}/task", pid))) {
        // Keyed by the thread's id, because several threads may bear the same name. If a thread
        // ends during the reading, its files read as empty and its numbers stay 0.
        Thread& thread = found[task.path().filename().string()];
        thread.name = trim(read_file(task.path() / "comm").value_or(""));
        const std::string status = read_file(task.path() / "status").value_or("");
        // The line break in front keeps the search from stopping inside
        // "nonvoluntary_ctxt_switches:", which ends in the same words.
        constexpr std::string_view key = "\nvoluntary_ctxt_switches:";
        if (const std::size_t at = status.find(key); at != status.npos)
            thread.wakes = std::strtod(status.c_str() + at + key.size(), nullptr);
        thread.ticks = processor_ticks(read_file(task.path() / "stat").value_or(""));
    }
    return found;
}

}

void weigh_lobby() {
    test::Display display(1920, 1080);
    test::ScriptedEvening evening("zh-CN", display.name());
    test::Profile profile;
    profile.store_settings(Json::object({{"authSession", Json::object({{"token", "t"}})}}));
    test::StartedProgram program(profile, display, {.environment = evening.environment()});
    program.wait_for("main_ready");
    const std::uint32_t pid = program.process().pid();
    static_cast<void>(Scope().sleep(45s));  // until what was loaded has settled

    const auto before = threads_of(pid);
    const Footprint all = footprint_of(pid);
    const double own = own_processor_sec(pid);
    static_cast<void>(Scope().sleep(60s));
    const double own_after = own_processor_sec(pid), all_after = footprint_of(pid).processor_sec;
    std::printf("In the lobby, in percent of a core: %.2f, of it the program itself %.2f\n",
                (all_after - all.processor_sec) / seconds * 100, (own_after - own) / seconds * 100);

    std::vector<Thread> woken;
    // A thread that began or ended during the minute has no pair of readings and is left out.
    for (const auto& [id, thread] : threads_of(pid))
        if (const auto old = before.find(id); old != before.end())
            woken.push_back(
                {thread.name, (thread.wakes - old->second.wakes) / seconds, thread.ticks - old->second.ticks});
    std::ranges::sort(woken, std::ranges::greater(), &Thread::wakes);
    std::puts("Threads            wake up a second   per mille of a core");
    // Shown from 0.2 wakes a second, which is 12 in the minute, or if it ran for at least a tick.
    // The last column takes a tick for a hundredth of a second: 6 ticks in 60 seconds are 0.06
    // seconds, or 1 per mille.
    for (const Thread& thread : woken)
        if (thread.wakes >= 0.2 || thread.ticks > 0)
            std::printf("  %-20s %9.1f %18.2f\n", thread.name.c_str(), thread.wakes, thread.ticks * 10 / seconds);
}

}
