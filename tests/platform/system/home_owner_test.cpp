#include "platform/system/home_owner.hpp"
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>
#include "base/core/atomic_file.hpp"
#include "base/core/session_user.hpp"
#include "platform/system/file_trouble.hpp"
#include "support/ordinary_user.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

class ForeignHome : public testing::Test {
protected:
    void SetUp() override {
        if (::geteuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
        for (const fs::path& path : {home.path(), home.path() / "his"}) {
            fs::create_directories(path);
            ASSERT_EQ(::chown(path.c_str(), test::nobody, test::nobody), 0);
        }
    }

    // Started as root in his home
    void start(const fs::path& data) const {
        const pid_t program = ::fork();
        if (program == 0) {
            act_as_owner_of_home({data});
            ::_exit(replace_file(data / "new" / "file", "x") ? 0 : 1);
        }
        int status = 0;
        ASSERT_EQ(::waitpid(program, &status, 0), program);
        EXPECT_EQ(status, 0);
    }

    test::TemporaryFolder home;
    test::Variable variable{"HOME", home.path()};
};

TEST_F(ForeignHome, GetsNoFilesOfRoots) {
    const fs::path data = home.path() / "config" / "program";
    const fs::path old = home.write("config/program/old", "from an earlier start"),
                   other = home.write("config/other", "root's own"), secret = home.write("secret", "of the system");
    fs::create_hard_link(secret, data / "link");
    fs::create_symlink(secret, data / "symbolic");
    start(data);
    for (const fs::path& path : {data, data.parent_path(), old, data / "new", data / "new" / "file"})
        EXPECT_EQ(owner_of(path), test::nobody) << path;
    for (const fs::path& path : {other, secret}) EXPECT_EQ(owner_of(path), 0) << path;
}

TEST_F(ForeignHome, TellsWhatIsClosedAndWhatHelps) {
    const fs::path data = home.path() / "his" / "program";
    const auto as_player = [&](auto find) {
        const test::OrdinaryUser player;
        return find(data);
    };
    EXPECT_FALSE(as_player(find_file_trouble)) << "it can be made";
    home.write("his/program/settings.json", "{}");
    ASSERT_EQ(::chown(data.c_str(), test::nobody, test::nobody), 0);
    const auto file = as_player(find_file_trouble);
    ASSERT_TRUE(file);
    EXPECT_EQ(file->file, data / "settings.json");
    EXPECT_EQ(file->remedy, "sudo chown -R nobody '" + data.string() + "'");
    EXPECT_FALSE(as_player(find_folder_trouble)) << "the program can start";

    ASSERT_EQ(::chown(data.c_str(), 0, 0), 0);
    const auto folder = as_player(find_folder_trouble);
    ASSERT_TRUE(folder);
    EXPECT_EQ(folder->file, data);
}

}
}
