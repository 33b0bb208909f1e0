#include "platform/system/file_trouble.hpp"
#include <gtest/gtest.h>
#include "support/ordinary_user.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

TEST(FolderTrouble, TellsWhichFolderIsClosedAndWhatHelps) {
    if (::geteuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    const test::TemporaryFolder home;
    const std::filesystem::path data = home.path() / "program";
    const auto trouble = [&](uid_t owner) {
        EXPECT_EQ(::chown(home.path().c_str(), owner, owner), 0);
        const test::OrdinaryUser player;
        return find_folder_trouble(data);
    };
    EXPECT_FALSE(trouble(test::nobody)) << "it can be made";
    const auto found = trouble(0);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->folder, home.path());
    EXPECT_EQ(found->remedy, "sudo chown -R nobody '" + home.path().string() + "'");
}

}
}
