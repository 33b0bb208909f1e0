/*
 * Starts the program on a display of its own and looks at it from outside, through scripts in its
 * pages, commands that it is sent and what the system tells of its process. The profile and the
 * display are made before the program in each test, so they outlive it when the test ends. Pages
 * are scripted only after main_ready has been told.
 */
#include "support/program/started_program.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "support/patience.hpp"

namespace tarnivel::test {
namespace {

TEST(StartedProgram, BecomesReadyAndShowsItsMainPage) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display);
    EXPECT_EQ(program.wait_for("main_ready")["windowVisible"], Json(true));
    EXPECT_EQ(program.evaluate("main", "document.querySelector('nav a').innerText"), Json("首页"));
    EXPECT_TRUE(program.picture("main").starts_with("\x89PNG"));
}

TEST(StartedProgram, KeepsASettingThatWasChangedOnItsPage) {
    Profile profile;
    Display display;
    {
        // The inner block ends the first program before the second one opens the same profile, so
        // the setting can only come from what was stored.
        StartedProgram program(profile, display);
        program.wait_for("main_ready");
        program.evaluate("main", "location.hash = '/settings/coach'");
        // The switch has to show its stored state first, since a click turns round whatever state
        // it finds.
        program.wait_until("main", "document.querySelector('.switch')?.checked");
        program.evaluate("main", "document.querySelector('.switch').click(); true");
        // The answer to invoke comes later than the script's own result. Each attempt therefore
        // asks anew and looks at what an earlier attempt has stored in window.seen, which is
        // undefined at first.
        program.wait_until("main",
                           "tarnivel.invoke('settings_get_visuals').then((v) => window.seen = v),"
                           "window.seen?.coachVoiceEnabled === false");
    }
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    program.evaluate("main", "location.hash = '/settings/coach'");
    program.wait_until("main", "document.querySelector('.switch')?.checked === false");
}

TEST(StartedProgram, StartsWhenTheAccessibilityBusIsGone) {
    Profile profile;
    Display display;
    TemporaryFolder desktop;
    const auto start = [&](std::string path, std::vector<std::string> arguments, std::string session_bus) {
        return ChildProcess::start({.path = std::move(path),
                                    .arguments = std::move(arguments),
                                    .environment = {{"DISPLAY", display.name()},
                                                    {"XDG_RUNTIME_DIR", desktop.path()},
                                                    {"DBUS_SESSION_BUS_ADDRESS", std::move(session_bus)}}})
            .value();
    };
    ChildProcess session = start("dbus-daemon", {"--session", "--nofork", "--print-address"}, "");
    const std::string bus(trim(session.read_output(Scope().within(patience)).value()));
    const ChildProcess accessibility = start("/usr/libexec/at-spi-bus-launcher", {"--launch-immediately"}, bus);
    const fs::path sockets = desktop.path() / "at-spi";
    ASSERT_TRUE(eventually([&] { return fs::exists(sockets) && !fs::is_empty(sockets); }));
    const Program ask_display{
        .path = "xprop", .arguments = {"-root", "AT_SPI_BUS"}, .environment = {{"DISPLAY", display.name()}}};
    ASSERT_TRUE(eventually([&] { return run_program(Scope(), ask_display).value().output.contains("unix:"); }))
        << "the display is told of the bus";
    // The sockets go only after the display has been told their address. The program then finds an
    // address at which nobody listens, which is the case to be tested.
    fs::remove_all(sockets);

    StartedProgram program(profile, display, {.environment = {{"DBUS_SESSION_BUS_ADDRESS", bus}}});
    program.wait_for("main_ready");
}

TEST(StartedProgram, ShowsItsMainPageAgainWhenItsProcessIsKilled) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    const auto shows = [&](std::string_view window, std::string_view script, const Json& wanted) {
        return eventually([&] { return program.evaluate_if_there(window, script) == wanted; });
    };
    // The mark lives in the page's window object, so a page that was loaded anew doesn't have it.
    // The hash is the last part of the condition below, so it is returned only if the mark is gone
    // and the switch is there.
    program.evaluate("main", "location.hash = '/settings/coach'; window.isOld = true");
    program.end_web_processes();
    EXPECT_TRUE(
        shows("main", "!window.isOld && !!document.querySelector('.switch') && location.hash", "#/settings/coach"));
}

// Whatever it loads weighs on the machine for as long as it runs.
TEST(StartedProgram, LeavesVideosAndGraphicsToOtherProcesses) {
    Profile profile;
    Display display;
    StartedProgram program(profile, display);
    program.wait_for("main_ready");
    // The maps file lists what is loaded into this one process, so a library that a child process
    // loads doesn't show up here.
    const std::string loaded = read_file(fmt::format("/proc/{}/maps", program.process().pid())).value();
    EXPECT_EQ(loaded.find("libavcodec"), loaded.npos);
    const bool has_card = fs::exists("/dev/dri");
    // On a machine with a graphics card the second check passes whatever is loaded; it counts only
    // where /dev/dri is missing.
    EXPECT_TRUE(has_card || loaded.find("libLLVM") == loaded.npos) << "nothing of a graphics card is there";
}

}
}
