/*
 * Weighs the program from outside: its memory at the stages of an evening, and the time and
 * processor use of its start, both beside the bare window. The first argument chooses a special
 * measurement, or else the number of matches for the evening, after which the starts are compared.
 * The measurements here make their own display and profile, wait for the page to be ready, and
 * read footprint_of, so child processes count as well.
 */
#include <algorithm>
#include <cstdio>
#include "support/evening/player_stories.hpp"
#include "support/evening/scripted_evening.hpp"
#include "support/own_machine.hpp"
#include "support/program/started_program.hpp"
#include "weigh/companion.hpp"
#include "weigh/footprint.hpp"
#include "weigh/lobby.hpp"

// What Tarnivel takes from the game that it stands beside, and how soon it is there. A bare window with a page is
// weighed too, because most of both belongs to the web view.
namespace tarnivel::bench {
namespace {

using test::Display, test::Profile, test::ScriptedEvening, test::StartedProgram;

// Also the length that the median of starts below relies on: it takes its middle from this number
// and not from the size of the list.
constexpr int starts = 7;

// Measures `times` times, at least once, and returns the middle value. Of 5 it is the one at index
// 2, so two outliers in the same direction can't reach the result.
template <class Measure>
auto median_of(int times, Measure measure) {
    std::vector<decltype(measure())> found;
    for (int i = 0; i < times; ++i) found.push_back(measure());
    std::ranges::nth_element(found, found.begin() + times / 2);
    return found[static_cast<std::size_t>(times) / 2];
}

void wait(Duration duration) { static_cast<void>(Scope().sleep(duration)); }

// Once nothing is loaded any more, and what a page no longer needs has been given back.
double megabytes_at_rest(std::uint32_t pid) {
    wait(35s);
    // Five readings with a second before each, so that a short peak doesn't decide. With the wait
    // above, one call takes some 40 seconds.
    return median_of(5, [&] {
        wait(1s);
        return footprint_of(pid).megabytes;
    });
}

// --- Start ---

template <class Test>
void wait_until_middle(Display& display, Test shows) {
    while (!shows(display.colour_at(960, 540))) wait(1ms);
}

struct Start {
    double seconds = 0, processor_sec = 0;
};
// Each part gets a median of its own, so the two numbers may come from different starts. Finding
// the first reorders the list, which doesn't matter to the second, as whole entries are moved.
Start median_of(std::vector<Start> found) {
    const auto middle = [&](double Start::*part) {
        std::ranges::nth_element(found, found.begin() + starts / 2, {}, part);
        return found[starts / 2].*part;
    };
    return {middle(&Start::seconds), middle(&Start::processor_sec)};
}

// `show` starts something, and returns its process once its page is shown.
template <class Show>
Start time_start(Show show) {
    const TimePoint began = system_clock().now();
    // Held until the end of the function, because the process has to be there still when its
    // footprint is read. The time is taken before that reading, which therefore doesn't lengthen
    // it.
    const auto shown = show();
    const std::chrono::duration<double> took = system_clock().now() - began;
    return {took.count(), footprint_of(shown->process().pid()).processor_sec};
}

std::unique_ptr<ChildProcess> show_bare_window(Display& display) {
    auto window = std::make_unique<ChildProcess>(
        ChildProcess::start({.path = TN_BARE_WINDOW, .environment = {{"DISPLAY", display.name()}}}).value());
    // The same colour as the page's background in bare_window.cpp; if only one of them changes,
    // this waits forever.
    wait_until_middle(display, [](std::uint32_t colour) { return colour == 0x1f4f9f; });  // the page's, not the frame's
    return window;
}

std::unique_ptr<StartedProgram> show_program(Profile& profile, Display& display) {
    auto program = std::make_unique<StartedProgram>(profile, display);
    program->wait_for("main_ready");  // the small window that may come before it doesn't count
    // The message alone doesn't prove that something is on the screen, so the middle must also
    // show a colour other than black.
    wait_until_middle(display, [](std::uint32_t colour) { return colour != 0; });
    return program;
}

void compare_starts() {
    Display display(1920, 1080);
    Profile profile;
    // The result is dropped at once, but the profile stays, so the starts that are timed below
    // find it already used.
    show_program(profile, display);  // its very first start has more to do
    std::vector<Start> bare, whole;
    // The two take turns, so that a slow spell of the machine falls on both and not on one alone.
    for (int i = 0; i < starts; ++i) {
        bare.push_back(time_start([&] { return show_bare_window(display); }));
        whole.push_back(time_start([&] { return show_program(profile, display); }));
    }
    std::puts("\nStart until the page is shown      seconds   of the processor");
    for (const auto& [name, start] : {std::pair("bare window", median_of(bare)), {"Tarnivel", median_of(whole)}})
        std::printf("  %-30s %8.2f %10.2f\n", name, start.seconds, start.processor_sec);
}

// --- Memory ---

// The pages of the main window that lead from one to the next, as a player who looks around would see them.
void look_around(StartedProgram& program) {
    constexpr std::size_t most = 40;
    std::vector<std::string> pages{"#/"};
    // The list grows while it is walked, hence the index: an iterator could become invalid when a
    // page is added. Pages already listed aren't added again, so links in a circle come to an end,
    // and no more than 40 pages are opened.
    for (std::size_t i = 0; i < pages.size() && i < most; ++i) {
        program.evaluate("main", fmt::format("location.hash = {}", Json(pages[i]).to_text()));
        wait(700ms);
        const Json links = program.evaluate(
            "main", "[...document.querySelectorAll('a[href^=\"#/\"]')].map((link) => link.getAttribute('href'))");
        for (const Json& link : links.items())
            if (std::ranges::find(pages, *link.as_text()) == pages.end()) pages.emplace_back(*link.as_text());
    }
    // Back to the first page, so that the memory measured next is that of the same page as before
    // the tour.
    program.evaluate("main", "location.hash = '#/'");
}

// Returns the most megabytes that the program had meanwhile.
double play_match(ScriptedEvening& evening, std::uint32_t pid) {
    constexpr double speed = 20;  // seconds of the game in one
    std::vector<double> found;
    evening.show_draft();
    wait(10s);
    evening.begin_match();
    // Each step moves the story on by 10 seconds and waits half a second, which gives the speed of
    // 20. Memory is read only in the second half of the match; the time of these readings comes on
    // top of the waits.
    for (double time = 0; time < test::story_length; time += speed / 2) {
        evening.play_to(time);
        wait(500ms);
        if (time > test::story_length / 2) found.push_back(footprint_of(pid).megabytes);
    }
    evening.close_game();
    evening.tell_result();
    wait(5s);
    evening.return_to_lobby();
    return std::ranges::max(found);
}

void weigh_evening(int matches) {
    Display display(1920, 1080);
    // The window lives until the end of this statement: through the whole measurement, but no
    // longer when the program starts.
    const double bare = megabytes_at_rest(show_bare_window(display)->process().pid());
    std::puts("Memory of all processes                 MB   bare windows");
    const auto print = [&](std::string_view moment, double megabytes) {
        std::printf("  %-30s %8.0f %10.2f\n", std::string(moment).c_str(), megabytes, megabytes / bare);
        // More than half a minute may pass between two lines, so each is pushed out at once, even
        // into a pipe or a file.
        std::fflush(stdout);
    };
    print("bare window", bare);

    // Made before the program, which gets its environment from it.
    ScriptedEvening evening("zh-CN", display.name());
    Profile profile;
    profile.store_settings(Json::object({{"authSession", Json::object({{"token", "t"}})}}));
    StartedProgram program(profile, display, {.environment = evening.environment()});
    program.wait_for("main_ready");
    const std::uint32_t pid = program.process().pid();
    print("lobby", megabytes_at_rest(pid));
    look_around(program);
    print("lobby, all pages seen", megabytes_at_rest(pid));
    for (int match = 1; match <= matches; ++match) {
        const std::string number = matches > 1 ? fmt::format(" {}", match) : "";
        print("match" + number + " without video", play_match(evening, pid));
        print("lobby after it", megabytes_at_rest(pid));
    }
}

// What stays in memory of matches whose videos were watched
void weigh_videos(int matches) {
    Display display(1920, 1080);
    ScriptedEvening evening("en-US", display.name());
    Profile profile;
    profile.store_settings(
        Json::object({{"authSession", Json::object({{"token", "t"}, {"user", "tester"}})},
                      {"recordingPreferences", test::videos_in(profile.data_folder().parent_path() / "videos")}}));
    StartedProgram program(profile, display, {.environment = evening.environment()});
    program.wait_for("main_ready");
    const std::uint32_t pid = program.process().pid();
    // Measures by itself when called, so each line takes some 40 seconds and shows the memory
    // after the page has come to rest.
    const auto print = [&](std::string_view moment) {
        std::printf("  %-30s %8.0f\n", std::string(moment).c_str(), megabytes_at_rest(pid));
        std::fflush(stdout);
    };
    std::puts("Memory of all processes                 MB");
    print("lobby");
    for (int match = 0; match < matches; ++match) {
        // The peak during the match is of no interest here; only what remains afterwards is
        // printed.
        play_match(evening, pid);
        wait(10s);  // until the video is finished
        // The matches are expected to be numbered upwards from story_id: the first has that id,
        // the second the next one.
        program.evaluate("main", fmt::format("location.hash = '/matches/{}/minutes'", test::story_id + match));
        // The duration is missing, or not a number, until the browser knows the video, so this
        // waits until it can be played.
        program.wait_until("main", "document.querySelector('video')?.duration");
        // The 0 after the comma becomes the value of the expression, in place of the promise that
        // play returns.
        program.evaluate("main", "document.querySelector('video').play(), 0");
        wait(5s);
        // Leaves the page with the video before measuring, so that what is printed is what remains
        // of it.
        program.evaluate("main", "location.hash = '/'");
        print(fmt::format("video {} watched", match + 1));
    }
}

}
}

int main(int count, char** arguments) {
    // Comes before everything else, so that the displays and programs of all measurements are
    // started after it.
    tarnivel::test::enter_own_machine();
    if (count > 1 && std::string_view(arguments[1]) == "companion") {
        tarnivel::bench::weigh_companion();
        return 0;
    }
    if (count > 1 && std::string_view(arguments[1]) == "lobby") {
        tarnivel::bench::weigh_lobby();
        return 0;
    }
    if (count > 1 && std::string_view(arguments[1]) == "videos") {
        // Eight matches if no number is given. A word that isn't a number counts as 0, and then
        // only the lobby is measured.
        tarnivel::bench::weigh_videos(count > 2 ? std::atoi(arguments[2]) : 8);
        return 0;
    }
    // Without an argument the evening has one match. With 0, or a word that isn't a number, it is
    // left out and only the starts are compared.
    if (const int matches = count > 1 ? std::atoi(arguments[1]) : 1) tarnivel::bench::weigh_evening(matches);
    tarnivel::bench::compare_starts();
}
