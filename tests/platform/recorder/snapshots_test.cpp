#include "platform/recorder/snapshots.hpp"
#include <gtest/gtest.h>
#include "support/surroundings.hpp"

namespace tarnivel::recorder {
namespace {

TEST(Snapshots, LeaveNoFileThatNobodyWasToldOf) {
    const test::TemporaryFolder folder;
    const std::filesystem::path file = folder.path() / "still.png";
    const std::vector<std::uint8_t> pixels(4 * 64 * 64, 200);
    {
        Snapshots snapshots;
        ASSERT_TRUE(snapshots.take({1, file}, {64, 64, pixels}, 0));
    }
    EXPECT_FALSE(std::filesystem::exists(file));
}

}
}
