#include "platform/system/file_version.hpp"
#include <gtest/gtest.h>
#include "support/surroundings.hpp"
#include "support/versioned_program.hpp"

namespace tarnivel {
namespace {

TEST(FileVersion, IsReadFromTheResources) {
    const test::TemporaryFolder folder;
    const std::string whole = test::versioned_program(16, 15, 641, 5178);
    EXPECT_EQ(windows_file_version(folder.write("game.exe", whole)), "16.15.641.5178");
    EXPECT_EQ(windows_file_version(folder.path() / "missing.exe"), std::nullopt);
    // Wherever the file is cut off or damaged, it just has no version.
    for (std::size_t size = 0; size < 0x2b0; size += 7)
        EXPECT_EQ(windows_file_version(folder.write("cut.exe", whole.substr(0, size))), std::nullopt) << size;
    for (std::size_t place = 0; place < whole.size(); place += 3) {
        std::string damaged = whole;
        damaged[place] = '\xff';
        windows_file_version(folder.write("damaged.exe", damaged));
    }
}

}
}
