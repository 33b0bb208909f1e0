#include "platform/system/install_processes.hpp"
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>
#include <thread>
#include "base/core/file_streams.hpp"
#include "base/core/text.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/client_processes.hpp"
#include "platform/system/file_guard.hpp"
#include "support/captured.hpp"
#include "support/ordinary_user.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

namespace fs = std::filesystem;

class InstallProcesses : public testing::Test {
protected:
    // Runs a program of that name, which would go on for a minute.
    ChildProcess run(const fs::path& name) {
        const fs::path program = temporary.path() / name;
        fs::create_directories(program.parent_path());
        fs::copy_file("/bin/sleep", program, fs::copy_options::skip_existing);
        return ChildProcess::start({.path = program, .arguments = {"60"}}).value();
    }

    const test::TemporaryFolder temporary;
    const fs::path folder = temporary.path() / "Program";
};

TEST_F(InstallProcesses, AreThoseThatRunFromTheFolder) {
    const ChildProcess inside = run("Program/a"), below = run("Program/Sub Folder/b");
    const ChildProcess sibling = run("Program2/c"), above = run("d");
    std::vector<std::uint32_t> expected{inside.process().pid(), below.process().pid()};
    std::ranges::sort(expected);
    const fs::path other_form = ascii_upper(folder.string()) + "\\/";
    for (const fs::path& directory : {folder, other_form}) {
        std::vector<std::uint32_t> found;
        for (const InstallProcess& process : list_install_processes(directory)) found.push_back(process.process.pid());
        std::ranges::sort(found);
        EXPECT_EQ(found, expected) << directory;
    }
}

TEST_F(InstallProcesses, GetTimeToEndByThemselvesAndAreThenEnded) {
    const test::CapturedLog log;
    ManualClock clock;
    const ChildProcess stubborn = run("Program/a");
    std::jthread time([&] {
        for (int i = 0; i < 25; ++i) {
            ASSERT_TRUE(clock.wait_for_sleepers(1));
            EXPECT_TRUE(stubborn.process().running());
            clock.advance(200ms);
        }
    });
    const Result<> stopped = stop_install_processes(Scope(clock), folder);
    EXPECT_TRUE(stopped) << stopped.error().text();
    EXPECT_FALSE(stubborn.process().running());
    EXPECT_EQ(log.count("update: stopped install process"), 1);
}

TEST_F(InstallProcesses, OfAWholeVolumeAreLeftAlone) {
    EXPECT_EQ(stop_install_processes(Scope(), "/").error().text(), "app install directory is a volume root");
}

TEST_F(InstallProcesses, TheLeagueClientIsFoundByName) {
    const ChildProcess client = run("Client/leagueclientux.EXE"), helper = run("Client/LeagueClientUxRender.exe");
    const std::vector<ProcessEntry> found = find_client_processes();
    EXPECT_EQ(std::ranges::count(found, client.process().pid(), &ProcessEntry::pid), 1);
    EXPECT_EQ(std::ranges::count(found, helper.process().pid(), &ProcessEntry::pid), 0);
    const std::vector<fs::path> folders = find_client_folders();
    EXPECT_EQ(std::ranges::count(folders, temporary.path() / "Client"), 1);
}

TEST_F(InstallProcesses, AnotherUsersLeagueClientIsNone) {
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    const ChildProcess own = run("LeagueClientUx.exe");
    const auto others = ChildProcess::start(
        test::as_another_user({.path = temporary.path() / "LeagueClientUx.exe", .arguments = {"60"}}));
    ASSERT_TRUE(others);
    // It has that name from the moment on in which it is the other user's.
    const std::uint32_t pid = others->process().pid();
    const auto has_its_name = [&] {
        const std::vector<std::string> arguments = process_arguments(pid);
        return !arguments.empty() && arguments.front().ends_with("LeagueClientUx.exe");
    };
    ASSERT_TRUE(test::eventually(has_its_name));
    const auto found = find_client_processes();
    EXPECT_EQ(std::ranges::count(found, pid, &ProcessEntry::pid), 0);
    EXPECT_EQ(std::ranges::count(list_processes(), pid, &ProcessEntry::pid), 0);
    EXPECT_EQ(std::ranges::count(found, own.process().pid(), &ProcessEntry::pid), 1);
}

TEST(FileGuard, HoldsOffWritersAndSeesAMovedFile) {
    const test::TemporaryFolder folder;
    const fs::path path = folder.write("file", "content");
    FileReader file = FileReader::open(path).value();
    {
        const FileWriter writer = FileWriter::create(path, FileWriter::Existing::replace).value();
        EXPECT_FALSE(FileGuard::hold(file.descriptor()));
    }
    const auto open_for_writing = [&] {
        return OpenFile(::open(path.c_str(), O_WRONLY | O_NONBLOCK | O_CLOEXEC)).descriptor() >= 0;
    };
    {
        const FileGuard guard = FileGuard::hold(file.descriptor()).value();
        EXPECT_FALSE(open_for_writing());
        EXPECT_TRUE(guard.is_still_at(path));
        fs::rename(path, folder.path() / "moved");
        folder.write("file", "other");
        EXPECT_FALSE(guard.is_still_at(path));
        fs::rename(folder.path() / "moved", path);
    }
    EXPECT_TRUE(open_for_writing());
}

}
}
