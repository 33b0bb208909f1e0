/*
 * Checks the process list, the handles and the search for new or descendant processes against real
 * ones, many of them copies of the shell under chosen names. Such a copy waits on its input, so it
 * is sure to be running while a test looks at it. Where one program starts or becomes another, the
 * test first waits for a sign, such as a printed line or a new name.
 */
#include <gtest/gtest.h>
#include <csignal>
#include "platform/system/child_process.hpp"
#include "platform/system/process_snapshot.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

namespace fs = std::filesystem;

std::optional<ProcessEntry> listed(std::uint32_t pid) {
    for (const ProcessEntry& process : list_processes())
        if (process.pid == pid) return process;
    return {};
}

// A shell under any name, which runs until its input is closed. Further arguments stand in the process list as they
// are.
Program waiting_program(const test::TemporaryFolder& folder, const std::string& name,
                        const std::vector<std::string>& arguments = {}) {
    // A copy and not a link, because the system would tell the link's target as the running file.
    fs::copy_file(fs::canonical("/bin/sh"), folder.path() / name);
    // The shell hands what follows its script to the script as $0, $1 and so on, which this one
    // ignores.
    Program program{.path = folder.path() / name, .arguments = {"-c", "read line"}};
    program.arguments.insert(program.arguments.end(), arguments.begin(), arguments.end());
    return program;
}

TEST(ProcessList, TellsWholeNamesAndWhereTheyRunFrom) {
    const test::TemporaryFolder folder;
    // Linux cuts a process's short name to 15 characters and puts it in brackets in its stat file,
    // so the length, the blanks and the ")" could each mislead a reader that relies on that.
    const std::string name = "A name longer than the system's own list (shows).exe";
    const auto before = system_clock().unix_ms();
    auto child = ChildProcess::start(waiting_program(folder, name, {"--app-port=1", "two words", ""}));
    ASSERT_TRUE(child);
    const std::uint32_t pid = child->process().pid();

    const auto found = listed(pid);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->name, name);
    EXPECT_EQ(found->parent, own_process_id());
    EXPECT_NEAR(static_cast<double>(found->started_at_ms), static_cast<double>(before), 2000);
    EXPECT_EQ(process_image_path(pid), folder.path() / name);
    EXPECT_EQ(process_arguments(pid), (std::vector<std::string>{(folder.path() / name).string(), "-c", "read line",
                                                                "--app-port=1", "two words", ""}));

    // An update replaces the file of a running program.
    fs::remove(folder.path() / name);
    // From now on Linux adds " (deleted)" to the link that names the running file, and neither the
    // path nor the name may show it.
    EXPECT_EQ(process_image_path(pid), folder.path() / name);
    EXPECT_EQ(listed(pid)->name, name);
}

TEST(OwnDescendants, AreFoundThroughThoseBetween) {
    const test::TemporaryFolder folder;
    const Program wanted = waiting_program(folder, "Page.exe");
    // Its second command keeps the shell from becoming the program itself.
    auto between = ChildProcess::start(
        {.path = "/bin/sh", .arguments = {"-c", "'" + wanted.path.string() + "' -c 'echo here; read line'; true"}});
    ASSERT_TRUE(between);
    // "here" comes from the innermost program, so by now the whole chain is running.
    ASSERT_TRUE(between->read_output(Scope().within(test::patience)));

    const auto found = find_own_descendants([](std::string_view name) { return name == "Page.exe"; });
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found.front().parent, between->process().pid());
}

TEST(ProcessStarts, AreToldOnceUnderTheProgramsOwnName) {
    const test::TemporaryFolder folder;
    const Program game = waiting_program(folder, "Game.exe");
    const auto is_game = [](std::string_view name) { return name == "Game.exe"; };
    auto before = ChildProcess::start(game);
    ASSERT_TRUE(before);
    ProcessStarts starts;
    // The first look finds a game that was running already and must not tell it as a start.
    EXPECT_TRUE(starts.look(is_game).empty());

    // It is there for a moment before it has become the game, as all programs are.
    auto child = ChildProcess::start(
        {.path = "sh", .arguments = {"-c", "read line; exec ./Game.exe -c 'read line'"}, .folder = folder.path()});
    ASSERT_TRUE(child);
    EXPECT_TRUE(starts.look(is_game).empty());
    ASSERT_TRUE(child->write(Scope().within(test::patience), "go\n"));
    const std::uint32_t pid = child->process().pid();
    // exec keeps the process id and changes the name. The test waits through the list, because a
    // look would already use up the start it wants to see.
    ASSERT_TRUE(test::eventually([&] { return listed(pid)->name == "Game.exe"; }));
    const auto started = starts.look(is_game);
    ASSERT_EQ(started.size(), 1u);
    EXPECT_EQ(started[0].pid, pid);
    EXPECT_TRUE(starts.look(is_game).empty());
}

TEST(ProcessList, TakesWindowsProgramsByTheirOwnNames) {
    const test::TemporaryFolder folder;
    const fs::path client = folder.write("prefix/drive_c/Games/League/LeagueClientUx.exe", "");
    fs::create_directories(folder.path() / "prefix/dosdevices");
    fs::create_symlink("../drive_c", folder.path() / "prefix/dosdevices/c:");

    // The folder is called "Games" and the argument says "games", as Windows paths ignore case.
    Program program = waiting_program(folder, "wine64-preloader",
                                      {"C:\\games\\League\\LeagueClientUx.exe", "--remoting-auth-token=x"});
    // Ties drive C: to this prefix, whose dosdevices folder links "c:" to drive_c.
    program.environment = {{"WINEPREFIX", (folder.path() / "prefix").string()}};
    auto child = ChildProcess::start(program);
    ASSERT_TRUE(child);
    const std::uint32_t pid = child->process().pid();

    ASSERT_TRUE(listed(pid));
    EXPECT_EQ(listed(pid)->name, "LeagueClientUx.exe");
    // The shell's own path, "-c" and "read line" come first in the real command line and are left
    // out here.
    EXPECT_EQ(process_arguments(pid),
              (std::vector<std::string>{"C:\\games\\League\\LeagueClientUx.exe", "--remoting-auth-token=x"}));
    ASSERT_TRUE(process_image_path(pid));
    EXPECT_EQ(fs::canonical(*process_image_path(pid)), client);
}

TEST(ProcessList, LeavesOutWhatHasEnded) {
    auto child = ChildProcess::start({.path = "true"});
    ASSERT_TRUE(child);
    ASSERT_TRUE(child->process().wait(Scope().within(test::patience)));
    // Its parent hasn't asked for its end yet, so the system still knows it.
    EXPECT_FALSE(child->process().running());
    EXPECT_FALSE(listed(child->process().pid()));
}

TEST(ProcessHandles, TellOfTheEnd) {
    auto child = ChildProcess::start({.path = "cat"});
    ASSERT_TRUE(child);
    const auto handle = ProcessHandle::open(child->process().pid());
    ASSERT_TRUE(handle);
    EXPECT_TRUE(handle->running());

    Signal heard;
    const auto notice = handle->notify([&] { heard.raise(); });
    std::atomic<int> cancelled_calls = 0;
    {
        // Giving up the notice takes back the call, so the count must still be 0 after the end.
        const auto cancelled_notice = handle->notify([&] { ++cancelled_calls; });
    }
    EXPECT_FALSE(heard.take());

    ASSERT_TRUE(handle->end());
    EXPECT_TRUE(handle->wait(Scope().within(test::patience)));
    EXPECT_TRUE(heard.wait(Scope().within(test::patience)));
    EXPECT_FALSE(handle->running());
    EXPECT_TRUE(handle->end()) << "it has ended already";
    EXPECT_EQ(cancelled_calls, 0);

    const std::uint32_t pid = child->process().pid();
    // Collects the child, with 128 + 9 = 137 for its end by SIGKILL. Until then the system keeps
    // the id, so "not_found" can be expected only afterwards.
    EXPECT_EQ(child->wait(Scope()), 128 + SIGKILL);
    EXPECT_EQ(ProcessHandle::open(pid).error().cause(), "not_found");
}

TEST(ProcessHandles, StopWaitingWithTheScope) {
    auto child = ChildProcess::start({.path = "cat"});
    ASSERT_TRUE(child);
    ManualClock clock;
    TaskPool tasks(clock);

    Error at_deadline(""), when_cancelled("");
    const Task deadline =
        tasks.start("deadline", [&](Scope& scope) { at_deadline = child->process().wait(scope.within(1h)).error(); });
    // Moving the clock before the task sleeps could put its deadline at two hours instead of one,
    // and it would wait on.
    ASSERT_TRUE(clock.wait_for_sleepers(1));
    clock.advance(1h);
    deadline.join();
    EXPECT_EQ(at_deadline.cause(), timed_out);

    const Task cancel =
        tasks.start("cancel", [&](Scope& scope) { when_cancelled = child->read_output(scope).error(); });
    ASSERT_TRUE(clock.wait_for_sleepers(1));
    cancel.request_stop();
    cancel.join();
    EXPECT_EQ(when_cancelled.cause(), cancelled);
}

}
}
