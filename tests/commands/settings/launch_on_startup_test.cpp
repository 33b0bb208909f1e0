/*
 * Checks that the login entry belongs to one executable path and not to a program name: two files
 * called tarnivel in different folders are told apart, while a symlink counts as its target. Both
 * tests point XDG_CONFIG_HOME at a temporary folder first, so the entry lands in its autostart
 * folder. Within the first test the calls build on the entry left by the calls before them.
 */
#include "commands/settings/launch_on_startup.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "platform/system/runtime_env.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::commands {
namespace {

TEST(LaunchOnStartup, IsAboutThisVeryProgram) {
    const test::TemporaryFolder folder;
    const test::Variable config("XDG_CONFIG_HOME", folder.path().string());
    const auto program = folder.write("installed/tarnivel", "");
    const auto copy = folder.write("elsewhere/tarnivel", "");
    const auto link = folder.path() / "link";
    fs::create_symlink(program, link);

    EXPECT_EQ(launches_on_startup(program), false);
    EXPECT_EQ(set_launch_on_startup("Tarnivel", program, false), false);
    EXPECT_EQ(set_launch_on_startup("Tarnivel", program, true), true);
    EXPECT_EQ(launches_on_startup(program), true);
    EXPECT_EQ(launches_on_startup(link), true);
    EXPECT_EQ(launches_on_startup(copy), false);
    // The entry file is named after app_identifier, not after the path, so the copy replaces the
    // first program's entry and the next line must read false.
    EXPECT_EQ(set_launch_on_startup("Tarnivel", copy, true), true) << "the copy that runs takes over";
    EXPECT_EQ(launches_on_startup(program), false);
    EXPECT_EQ(set_launch_on_startup("Tarnivel", copy, false), false);

    EXPECT_EQ(set_launch_on_startup("Tarnivel", "tarnivel", true).error().text(), "login_startup_invalid_executable");

    // With a starter named in the environment, Exec runs the starter and passes the program as its
    // argument. The program must still be recognised in that second place.
    const auto starter = folder.write("with-service", "");
    const test::Variable started_by("TARNIVEL_STARTED_BY", starter.string());
    EXPECT_EQ(set_launch_on_startup("Tarnivel", program, true), true);
    EXPECT_EQ(launches_on_startup(program), true);
    const std::string entry =
        read_file(folder.path() / "autostart" / fmt::format("{}.desktop", app_identifier)).value();
    EXPECT_TRUE(entry.contains(fmt::format("Exec=\"{}\" \"{}\"", starter.string(), program.string()))) << entry;
}

TEST(LaunchOnStartup, SaysWhyItCantBeSet) {
    const test::TemporaryFolder folder;
    const test::Variable config("XDG_CONFIG_HOME", folder.path().string());
    const auto program = folder.write("tarnivel", "");
    folder.write("autostart", "a file where the folder should be");
    EXPECT_TRUE(
        set_launch_on_startup("Tarnivel", program, true).error().text().starts_with("login_startup_write_failed:"));
}

}
}
