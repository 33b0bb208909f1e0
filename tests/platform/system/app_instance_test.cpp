#include "platform/system/app_instance.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/desktop.hpp"
#include "support/ordinary_user.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

using enum InstanceGuard::Outcome;

class Guard : public testing::Test {
protected:
    test::TemporaryFolder folder;
    const test::Variable session{"XDG_RUNTIME_DIR", folder.path().string()};
    const std::string name = instance_guard_name("com.tarnivel.desktop.beta");
};

TEST_F(Guard, IsNamedAfterTheApplication) {
    EXPECT_EQ(name, "Local\\Tarnivel-com.tarnivel.desktop.beta");
    EXPECT_EQ(instance_guard_name("a b/é_Z-9."), "Local\\Tarnivel-a_b___Z-9.");
    EXPECT_EQ(instance_guard_name(""), "Local\\Tarnivel-com.tarnivel.desktop");
}

TEST_F(Guard, IsHeldByOneCopyAtATime) {
    InstanceGuard first = create_instance_mutex(name);
    ASSERT_EQ(first.outcome, acquired) << first.error;
    EXPECT_EQ(create_instance_mutex(name).outcome, already_running);
    EXPECT_EQ(create_instance_mutex(instance_guard_name("another")).outcome, acquired);
    first = {};
    EXPECT_EQ(create_instance_mutex(name).outcome, acquired);
}

TEST_F(Guard, IsFreedByAKill) {
    const auto file =
        std::filesystem::directory_iterator((static_cast<void>(create_instance_mutex(name)), folder.path()))->path();
    auto other = ChildProcess::start(
        {.path = "flock", .arguments = {"--no-fork", file.string(), "sh", "-c", "echo held; exec sleep 1000"}});
    ASSERT_TRUE(other);
    ASSERT_EQ(other->read_output(Scope().within(test::patience)), "held\n");
    EXPECT_EQ(create_instance_mutex(name).outcome, already_running);
    ASSERT_TRUE(other->process().end());
    ASSERT_TRUE(other->wait(Scope()));
    EXPECT_EQ(create_instance_mutex(name).outcome, acquired);
}

// A copy with administrator rights may hold a guard that a normal second copy can't even open.
TEST_F(Guard, ThatMustNotBeOpenedBelongsToAnotherCopy) {
    static_cast<void>(create_instance_mutex(name));
    const auto file = std::filesystem::directory_iterator(folder.path())->path();
    std::filesystem::permissions(file, std::filesystem::perms::none);
    std::filesystem::permissions(folder.path(), std::filesystem::perms::all);
    const test::OrdinaryUser user;
    EXPECT_EQ(create_instance_mutex(name).outcome, already_running);
}

// Two machines with one home folder have a session each.
TEST_F(Guard, ADataFolderHasOneCopyOnAllMachines) {
    const std::filesystem::path data = folder.path() / "data";
    InstanceGuard here = hold_data_folder(create_instance_mutex(name), data);
    ASSERT_EQ(here.outcome, acquired);
    const InstanceGuard there = lock_data_folder(data);
    EXPECT_EQ(there.outcome, already_running);
    std::string machine(256, '\0');
    ASSERT_EQ(::gethostname(machine.data(), machine.size()), 0);
    EXPECT_EQ(there.machine, machine.c_str());
    here = {};
    EXPECT_EQ(lock_data_folder(data).outcome, acquired);
    EXPECT_EQ(create_instance_mutex(name).outcome, acquired);
}

TEST_F(Guard, IsUnavailableWithoutAFolder) {
    const test::Variable gone("XDG_RUNTIME_DIR", (folder.path() / "gone").string());
    const InstanceGuard guard = create_instance_mutex(name);
    EXPECT_EQ(guard.outcome, unavailable);
    EXPECT_FALSE(guard.error.empty());
}

TEST_F(Guard, IsWaitedForAfterAnAdministratorRestart) {
    ManualClock clock;
    TaskPool tasks(clock);
    InstanceGuard old_copy = create_instance_mutex(name), new_copy;
    const auto wait = [&](Scope& scope) { new_copy = wait_for_instance_mutex(name, scope); };

    const Task given_up = tasks.start("gives up", wait);
    for (int i = 0; i < 80; ++i) {
        ASSERT_TRUE(clock.wait_for_sleepers(1)) << i;
        clock.advance(250ms);
    }
    given_up.join();
    EXPECT_EQ(new_copy.outcome, already_running);

    const Task waits = tasks.start("waits", wait);
    ASSERT_TRUE(clock.wait_for_sleepers(1));
    old_copy = {};
    clock.advance(250ms);
    waits.join();
    EXPECT_EQ(new_copy.outcome, acquired);
}

TEST(InstanceWindows, AreChosenByTitleAndExecutable) {
    struct Case {
        const char* name;
        std::vector<DesktopWindow> windows;  // from the top down; process 1 is the same program
        std::optional<WindowId> expected;
    };
    const Case cases[] = {
        {"the launcher before all others",
         {{1, 1, "Tarnivel 桌宠"}, {2, 1, "Tarnivel"}, {3, 1, "Tarnivel Startup"}, {4, 1, "Tarnivel 启动"}},
         3},
        {"the main window before the companion", {{1, 1, "Tarnivel Companion"}, {2, 1, "Tarnivel"}}, 2},
        {"the topmost companion", {{1, 1, "Tarnivel 桌宠"}, {2, 1, "Tarnivel Companion"}}, 1},
        {"whole titles in their own letter case", {{1, 1, "tarnivel"}, {2, 1, "Tarnivel "}, {3, 1, ""}}, {}},
        {"another program", {{1, 2, "Tarnivel"}}, {}},
        {"no known process", {{1, 0, "Tarnivel"}, {2, 3, "Tarnivel"}}, {}},
    };
    const auto executable = [](std::uint32_t pid) -> std::optional<std::filesystem::path> {
        if (pid == 1) return "/NO/such/Tarnivel_app";
        if (pid == 2) return "/no/other/tarnivel_app";
        return {};
    };
    for (const Case& c : cases) {
        InstanceWindowSearch search{.executable = normalize_exe_path("\\no\\such\\tarnivel_APP ")};
        for (const DesktopWindow& window : c.windows)
            if (!find_running_instance_window(window, executable, search)) break;
        EXPECT_EQ(search.found(), c.expected) << c.name;
    }
}

class Notice : public testing::Test {
protected:
    void SetUp() override { test::use_desktop(); }
    // What the notice left in the journal instead of a box.
    std::string notice(const Scope& scope) {
        show_already_running_notice(scope);
        return read_file(file).value_or("");
    }
    test::TemporaryFolder folder;
    const std::string file = (folder.path() / "journal").string();
    const test::Variable journal{"TARNIVEL_SYSTEM_JOURNAL", file};
};

TEST_F(Notice, BringsBackTheRunningCopysWindow) {
    const test::OwnWindow window("Tarnivel");
    ASSERT_TRUE(test::serve_until([&] { return active_window() == window.id(); }));
    ::gtk_window_iconify(window.get());
    ASSERT_TRUE(test::serve_until([&] { return find_window(window.id())->minimized; }));
    EXPECT_EQ(notice(Scope()), "");
    EXPECT_TRUE(test::serve_until([&] { return active_window() == window.id(); }));
}

TEST_F(Notice, SaysSoWhereThereIsNoWindow) {
    ManualClock clock;
    TaskPool tasks(clock);
    const TimePoint start = clock.now();
    std::string written;
    const Task task = tasks.start("notice", [&](Scope& scope) { written = notice(scope); });
    for (int pass = 0; pass < 10; ++pass) {
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        clock.advance(100ms);
    }
    task.join();
    EXPECT_EQ(clock.now() - start, 1s);
    const auto box = parse_json(written);
    ASSERT_TRUE(box) << written;
    EXPECT_EQ((*box)["caption"], "Tarnivel");
    EXPECT_EQ((*box)["text"],
              "Tarnivel is already running.\nBring the open window back from the taskbar; if the companion is hidden, "
              "click \"Show\" on the companion tab.\n\nTarnivel "
              "已在运行。\n请从任务栏切回已打开的主窗口；桌宠已收起时，在桌宠页点击“恢复”。");
}

}
}
