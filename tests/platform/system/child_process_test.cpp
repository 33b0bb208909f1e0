#include "platform/system/child_process.hpp"
#include <gtest/gtest.h>
#include <csignal>
#include "platform/system/linux/spawn.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

Program shell(std::string script) { return {.path = "sh", .arguments = {"-c", std::move(script)}}; }
Scope soon() { return Scope().within(test::patience); }

TEST(RunProgram, CollectsWhatItSaysAndHowItEnds) {
    const test::TemporaryFolder folder;
    struct Case {
        const char* name;
        Program program;
        std::string input, output, errors;
        int exit_code;
    };
    const Case cases[] = {
        {"both outputs", shell("echo out; echo err >&2; exit 3"), "", "out\n", "err\n", 3},
        {"its input", {.path = "cat"}, "hello", "hello", "", 0},
        {"ended by a signal", shell("kill -TERM $$"), "", "", "", 128 + SIGTERM},
        {"doesn't read its input", {.path = "true"}, std::string(1 << 20, 'x'), "", "", 0},
        {"arguments aren't split or expanded",
         {.path = "printf", .arguments = {"%s|", "a b", "$HOME", ""}},
         "",
         "a b|$HOME||",
         "",
         0},
        {"folder and environment",
         {.path = "sh",
          .arguments = {"-c", "pwd; echo $GREETING"},
          .folder = folder.path(),
          .environment = {{"GREETING", "hi"}}},
         "",
         folder.path().string() + "\nhi\n",
         "",
         0},
        // A browser's helper does this: what it has started inherits its output.
        {"leaves a child behind", shell("sleep 60 & echo done"), "", "done\n", "", 0},
    };
    for (const Case& c : cases) {
        const auto said = run_program(soon(), c.program, c.input);
        ASSERT_TRUE(said) << c.name << ": " << said.error().text();
        EXPECT_EQ(said->output, c.output) << c.name;
        EXPECT_EQ(said->errors, c.errors) << c.name;
        EXPECT_EQ(said->exit_code, c.exit_code) << c.name;
    }
}

TEST(RunProgram, KeepsItsOwnVariablesBack) {
    ::setenv("TARNIVEL_OF_THE_PLAYER", "theirs", 1);
    for (const char* name : {"TARNIVEL_FOR_PAGES", "TARNIVEL_OF_THE_PLAYER"}) {
        for (const char* value : {"1", "2"}) set_own_variable(name, value);
        EXPECT_STREQ(std::getenv(name), "2");
    }
    const auto said = run_program(
        soon(), {.path = "sh", .arguments = {"-c", "echo ${TARNIVEL_FOR_PAGES-none} ${TARNIVEL_OF_THE_PLAYER-none}"}});
    ASSERT_TRUE(said);
    EXPECT_EQ(said->output, "none theirs\n");
}

TEST(RunProgram, PassesMoreThanAPipeHolds) {
    std::string data;
    for (int i = 0; data.size() < 3'000'000; ++i) data += std::to_string(i) + '\n';
    const auto said = run_program(soon(), {.path = "cat"}, data);
    ASSERT_TRUE(said);
    EXPECT_TRUE(said->output == data);
}

TEST(RunProgram, EndsWhatItCantFinish) {
    EXPECT_EQ(run_program(soon(), {.path = "no-such-program"}).error().cause(), "not_found");
    EXPECT_EQ(run_program(soon(), {.path = "cat", .arguments = {"/dev/zero"}}, {}, 1000).error().cause(), "too_large");

    ManualClock clock;
    TaskPool tasks(clock);
    Error error("");
    const Task task = tasks.start("run", [&](Scope& scope) {
        error = run_program(scope.within(1min), {.path = "sleep", .arguments = {"1000"}}).error();
    });
    ASSERT_TRUE(clock.wait_for_sleepers(1));
    clock.advance(1min);
    task.join();
    EXPECT_EQ(error.cause(), timed_out);
}

TEST(ChildProcesses, TalkAsLongAsTheyRun) {
    auto child = ChildProcess::start(shell("while read line; do echo \"<$line>\"; done; exit 7"));
    ASSERT_TRUE(child);
    for (const char* word : {"one", "two"}) {
        ASSERT_TRUE(child->write(soon(), std::string(word) + "\n"));
        EXPECT_EQ(child->read_output(soon()), "<" + std::string(word) + ">\n");
    }
    child->close_input();
    EXPECT_EQ(child->read_output(soon()), "");
    EXPECT_EQ(child->wait(soon()), 7);
    EXPECT_EQ(child->wait(soon()), 7);
    EXPECT_EQ(child->write(soon(), "late").error().cause(), "closed");
}

TEST(ChildProcesses, EndWithTheirOwner) {
    std::optional<ProcessHandle> process;
    {
        auto child = ChildProcess::start({.path = "sleep", .arguments = {"1000"}});
        ASSERT_TRUE(child);
        process = child->process();
        EXPECT_TRUE(process->running());
    }
    EXPECT_FALSE(process->running());
}

TEST(DetachedPrograms, MayOutliveThisProgram) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(
        {
            const auto started = start_detached({.path = "sleep", .arguments = {"3"}});
            std::exit(started ? 0 : 1);
        },
        testing::ExitedWithCode(0), "");
}

TEST(DetachedPrograms, GoOnAndLeaveNothingBehind) {
    const auto started = start_detached({.path = "sleep", .arguments = {"1000"}});
    ASSERT_TRUE(started);
    EXPECT_TRUE(started->running());
    ASSERT_TRUE(started->end());
    ASSERT_TRUE(started->wait(soon()));
    // Nobody asks for its exit code, yet the system must forget it.
    EXPECT_TRUE(test::eventually([&] { return !ProcessHandle::open(started->pid()); }));
}

}
}
