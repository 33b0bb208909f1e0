/*
 * Starts real processes and checks what the system tells of them: a lowered priority can be read
 * back, processor time grows with work, and the figures are missing once a process has ended. The
 * last test lowers processes of other sessions through the system's autogroup files and expects a
 * refusal where a session is shared.
 */
#include "platform/system/process_load.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/users.hpp"
#include "support/ordinary_user.hpp"
#include "support/patience.hpp"

namespace tarnivel {
namespace {

TEST(ProcessLoad, IsLoweredAndReadBack) {
    const ProcessHandle process = start_detached({.path = "sleep", .arguments = {"60"}}).value();
    EXPECT_EQ(cpu_priority(process), CpuPriority::other);
    ASSERT_TRUE(lower_priority(process));
    EXPECT_EQ(cpu_priority(process), CpuPriority::below_normal);
    // A program that has only just started may not have its memory yet, so the test asks until it
    // has.
    EXPECT_TRUE(test::eventually([&] { return working_set_bytes(process).value_or(0) > 10'000u; }));

    ASSERT_TRUE(process.end());
    ASSERT_TRUE(process.wait(Scope().within(test::patience)));
    EXPECT_FALSE(working_set_bytes(process));
}

TEST(ProcessTimes, GrowOnlyWhileTheProcessWorks) {
    // The first read holds the loop back until "before" has been taken. The second keeps the shell
    // alive after "done", so that its times can still be read.
    auto child = ChildProcess::start(
        {.path = "/bin/sh",
         .arguments = {"-c", "read line; i=0; while [ $i -lt 200000 ]; do i=$((i+1)); done; echo done; read line"}});
    ASSERT_TRUE(child);
    const std::uint32_t pid = child->process().pid();
    const auto before = process_times(pid);
    ASSERT_TRUE(before);
    ASSERT_TRUE(child->write(Scope().within(test::patience), "go\n"));
    ASSERT_TRUE(child->read_output(Scope().within(test::patience)));
    const auto after = process_times(pid);
    ASSERT_TRUE(after);
    EXPECT_EQ(after->started, before->started);
    EXPECT_GT(after->cpu_ms, before->cpu_ms + 5);

    child->close_input();
    ASSERT_TRUE(child->wait(Scope().within(test::patience)));
    EXPECT_FALSE(process_times(pid));
}

// A game runs in another session, where the niceness of a single process counts for nothing.
TEST(ProcessLoad, IsLoweredAgainstOtherSessions) {
    if (!fs::exists("/proc/self/autogroup")) GTEST_SKIP() << "this system doesn't weigh sessions";
    // Linux may turn down an ordinary user's change to an autogroup that comes too soon after the
    // last one, and a single process wouldn't show what happens then.
    std::vector<ProcessHandle> processes;
    for (int i = 0; i < 3; ++i)
        processes.push_back(start_detached(test::as_another_user({.path = "sleep", .arguments = {"60"}})).value());
    for (const ProcessHandle& process : processes) {
        const fs::path file = fs::path("/proc") / std::to_string(process.pid()) / "autogroup";
        // As an ordinary user, whose changes the system takes one by one
        ASSERT_TRUE(test::eventually([&] { return process_user(process.pid()) == test::nobody; }));
        const test::OrdinaryUser user;
        const auto lowered = lower_priority(process);
        EXPECT_TRUE(lowered) << lowered.error().text();
        EXPECT_THAT(read_file(file).value(), testing::EndsWith(" nice 5\n"));
        EXPECT_EQ(cpu_priority(process), CpuPriority::below_normal);
    }
    for (const ProcessHandle& process : processes) EXPECT_TRUE(process.end());

    // This child stays in the test's own session, and the niceness of an autogroup holds for all
    // its processes.
    const auto sharing = ChildProcess::start({.path = "sleep", .arguments = {"60"}});
    EXPECT_EQ(lower_priority(sharing->process()).error().cause(), "not_alone_in_its_session")
        << "the game may be in it";
}

}
}
