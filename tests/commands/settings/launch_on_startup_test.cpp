#include "commands/settings/launch_on_startup.hpp"
#include <gtest/gtest.h>
#include "platform/system/registry.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::commands {
namespace {

constexpr RegistryKey run_key{RegistryRoot::current_user, R"(Software\Microsoft\Windows\CurrentVersion\Run)"};
constexpr RegistryKey installed{RegistryRoot::local_machine,
                                R"(Software\Microsoft\Windows\CurrentVersion\Uninstall\Tarnivel)"};

TEST(LaunchOnStartup, IsForTheInstalledCopyAlone) {
    const test::TemporaryFolder folder;
    const test::Variable registry("TARNIVEL_REGISTRY", (folder.path() / "registry.json").string());
    const auto program = folder.write("installed/tarnivel.exe", "");
    const auto copy = folder.write("elsewhere/tarnivel.exe", "");

    EXPECT_EQ(launches_on_startup("Tarnivel", program).value(), std::optional<bool>());
    EXPECT_EQ(set_launch_on_startup("Tarnivel", program, true).error().text(), "login_startup_unavailable");

    write_registry_text(installed, "InstallLocation", fmt::format(" \"{}\" ", program.parent_path().string())).value();
    write_registry_text(installed, "MainBinaryName", "tarnivel.exe").value();
    EXPECT_EQ(launches_on_startup("Tarnivel", copy).value(), std::optional<bool>());
    EXPECT_EQ(launches_on_startup("Tarnivel", program).value(), std::optional(false));
    EXPECT_EQ(set_launch_on_startup("Tarnivel", program, false), false);

    EXPECT_EQ(set_launch_on_startup("Tarnivel", program, true), true);
    EXPECT_EQ(read_registry_text(run_key, "Tarnivel").value(), "\"" + program.string() + "\"");
    EXPECT_EQ(launches_on_startup("Tarnivel", program).value(), std::optional(true));
    write_registry_text(run_key, "Tarnivel", "\"" + program.string() + "\" --quiet").value();
    EXPECT_EQ(launches_on_startup("Tarnivel", program).value(), std::optional(false));
    EXPECT_EQ(set_launch_on_startup("Tarnivel", program, false), false);
    EXPECT_EQ(read_registry_text(run_key, "Tarnivel").value(), std::nullopt);
}

}
}
