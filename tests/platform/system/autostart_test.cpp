#include "platform/system/autostart.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "platform/system/child_process.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

struct Autostart : testing::Test {
    test::TemporaryFolder folder;
    test::Variable config{"XDG_CONFIG_HOME", (folder.path() / "config").string()};
    const fs::path entry = folder.path() / "config/autostart/coach.desktop";
};

TEST_F(Autostart, DesktopsStartTheProgramWhateverItsFolderIsCalled) {
    const fs::path marker = folder.path() / "started";
    for (const char* name : {"plain", "with a space", "100 % of \"this\"", "$HOME `pwd` back\\slash %f", "中文"}) {
        const auto program = folder.write_program(fs::path(name) / "coach", "echo yes > " + marker.string());
        const auto starter = folder.write_program(fs::path(name) / "with-service", "exec \"$@\"");
        for (const auto& command : {std::vector{program}, std::vector{starter, program}}) {
            add_autostart("coach", "The Coach", command).value();
            EXPECT_EQ(autostart_program("coach").value(), program);

            const auto launched =
                run_program(Scope().within(test::patience), {.path = "gio", .arguments = {"launch", entry.string()}});
            EXPECT_EQ(launched.value().errors, "");
            EXPECT_TRUE(test::eventually([&] { return fs::remove(marker); })) << name;
        }
    }
}

TEST_F(Autostart, TheUsersOwnChangesCount) {
    EXPECT_EQ(autostart_program("coach").value(), std::nullopt);
    struct Case {
        const char* rest;
        std::optional<fs::path> program;
    };
    const Case cases[] = {
        {"Exec=/opt/coach", "/opt/coach"},
        {"Exec=\"/opt/my coach\"\nHidden=false\n[Other]\nHidden=true", "/opt/my coach"},
        {"Exec=/opt/coach\nHidden=true", std::nullopt},
        {"Exec=/opt/coach --quiet", std::nullopt},
        {"Exec=nice -n 5 /opt/coach", "/opt/coach"},
        {"Exec=\"/opt/coach", std::nullopt},
        {"Name=none", std::nullopt},
        {"no entry at all", std::nullopt},
    };
    for (const Case& c : cases) {
        replace_file(entry, fmt::format("# by hand\n[Desktop Entry]\nType=Application\n{}\n", c.rest)).value();
        EXPECT_EQ(autostart_program("coach").value(), c.program) << c.rest;
    }
    remove_autostart("coach").value();
    EXPECT_FALSE(fs::exists(entry));
    remove_autostart("coach").value();
}

}
}
