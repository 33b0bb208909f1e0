#include <gtest/gtest.h>
#include <pwd.h>
#include <unistd.h>
#include "base/core/env_flags.hpp"
#include "platform/system/drive_paths.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/machine.hpp"
#include "support/ordinary_user.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

namespace fs = std::filesystem;
using test::Variable;
using Value = std::optional<std::string>;

TEST(Folders, FindTheRoamingFolder) {
    struct Case {
        Value appdata, config;
        const char* expected;
    };
    const Case cases[] = {{"/roaming", "/config", "/roaming"},
                          {"relative", "/config", "/config"},
                          {"", "config", "/home/me/.config"},
                          {{}, {}, "/home/me/.config"}};
    const Variable home("HOME", "/home/me");
    for (const Case& c : cases) {
        const Variable appdata("APPDATA", c.appdata), config("XDG_CONFIG_HOME", c.config);
        EXPECT_EQ(roaming_folder(), c.expected);
    }
}

TEST(Folders, OfAnotherUserAreNoneOfRoots) {
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    const test::TemporaryFolder his, own;
    ASSERT_EQ(::chown(his.path().c_str(), test::nobody, test::nobody), 0);
    const std::string roots = ::getpwuid(0)->pw_dir, kept = own.path();
    struct Case {
        std::string home;
        Value config;
        std::string expected_home, expected_config;
    };
    const Case cases[] = {
        {his.path(), {}, roots, roots + "/.config"},
        {his.path(), his.path() / "not yet there", roots, roots + "/.config"},
        {his.path(), kept, roots, kept},
        {kept, his.path(), kept, kept + "/.config"},
        {kept, {}, kept, kept + "/.config"},
    };
    for (const Case& c : cases) {
        const Variable home("HOME", c.home), config("XDG_CONFIG_HOME", c.config), appdata("APPDATA", {});
        leave_folders_of_others();
        EXPECT_EQ(env("HOME"), c.expected_home);
        EXPECT_EQ(roaming_folder(), c.expected_config);
    }
    const Variable temporary("TMPDIR", his.path().string());
    leave_folders_of_others();
    EXPECT_EQ(temporary_folder(), "/tmp");
    EXPECT_EQ(::geteuid(), 0u);
    EXPECT_TRUE(fs::is_empty(his.path()));
}

// A desktop of a few programs only names no folders at all.
TEST(Folders, HaveAPlaceForVideosOnEveryDesktop) {
    const test::TemporaryFolder folder;
    const Variable home("HOME", folder.path().string()), config("XDG_CONFIG_HOME", {});
    EXPECT_EQ(videos_folder(), folder.path() / "Videos");
}

TEST(DrivePaths, NameFilesBothWays) {
    const test::TemporaryFolder folder;
    const fs::path drives = folder.path() / "dosdevices";
    const fs::path game = folder.write("drive_c/Riot Games/League/League.exe", "");
    fs::create_directories(drives);
    fs::create_symlink("../drive_c", drives / "c:");
    fs::create_symlink("/", drives / "z:");

    struct Case {
        const char* path;
        std::optional<fs::path> native;
    };
    const Case cases[] = {
        {"C:\\Riot Games\\League\\League.exe", game},
        {"c:/riot games\\LEAGUE\\league.EXE", game},
        {"C:\\Riot Games\\Not there\\x.exe", game.parent_path().parent_path() / "Not there/x.exe"},
        {"C:\\", folder.path() / "drive_c"},
        {"Z:\\etc\\hostname", "/etc/hostname"},
        {"/usr/bin/env", "/usr/bin/env"},
        {"League.exe", {}},
        {"\\\\server\\share", {}},
        {"", {}},
    };
    for (const Case& c : cases) {
        const auto found = native_path(c.path, drives);
        ASSERT_EQ(found.has_value(), c.native.has_value()) << c.path;
        EXPECT_EQ(fs::weakly_canonical(found.value_or("")), fs::weakly_canonical(c.native.value_or(""))) << c.path;
    }

    EXPECT_EQ(drive_path(game, drives), "C:\\Riot Games\\League\\League.exe");
    EXPECT_EQ(drive_path("/etc", drives), "Z:\\etc");
    EXPECT_EQ(drive_path(folder.path() / "drive_c", drives), "C:\\");
    fs::remove(drives / "z:");
    EXPECT_EQ(drive_path("/etc", drives), std::nullopt);
}

TEST(Machine, KnowsTheUsersLocaleAndNation) {
    struct Case {
        Value all, messages, lang;
        std::optional<std::string> locale;
        std::optional<int> nation;
    };
    const Case cases[] = {{{}, {}, "zh_CN.UTF-8", "zh-CN", 45},
                          {{}, "de_DE@euro", "zh_CN", "de-DE", {}},
                          {"zh_TW.UTF-8", {}, {}, "zh-TW", {}},
                          {"", "", "C.UTF-8", {}, {}},
                          {{}, {}, {}, {}, {}}};
    for (const Case& c : cases) {
        const Variable all("LC_ALL", c.all), messages("LC_MESSAGES", c.messages), lang("LANG", c.lang);
        EXPECT_EQ(system_locale(), c.locale);
        EXPECT_EQ(user_nation(), c.nation);
    }
}

}
}
