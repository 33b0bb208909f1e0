#include "platform/system/file_version.hpp"
#include <gtest/gtest.h>
#include <cstring>
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

// A program of one section, which holds nothing but its version.
std::string program() {
    std::string file(0x400, '\0');
    const auto put = [&](std::size_t place, auto value) { std::memcpy(file.data() + place, &value, sizeof value); };
    put(0, std::uint16_t{0x5a4d});
    put(0x3c, std::uint32_t{0x40});
    put(0x40, std::uint32_t{0x4550});
    put(0x46, std::uint16_t{1});     // sections
    put(0x54, std::uint16_t{0xf0});  // size of the optional header
    put(0x58, std::uint16_t{0x20b});
    put(0x58 + 112 + 16, std::uint32_t{0x1000});  // where the resources are, once loaded
    constexpr std::size_t section = 0x58 + 0xf0, resources = 0x200;
    put(section + 12, std::uint32_t{0x1000});
    put(section + 16, std::uint32_t{0x200});
    put(section + 20, std::uint32_t{resources});
    const std::uint32_t places[] = {0x18, 0x30, 0x48};
    for (std::size_t level = 0; level < 3; ++level) {
        const std::size_t directory = resources + 0x18 * level;
        put(directory + 14, std::uint16_t{1});
        put(directory + 16, std::uint32_t{level == 0 ? 16u : 1u});
        put(directory + 20, level < 2 ? 0x80000000 | places[level] : places[level]);
    }
    put(resources + 0x48, std::uint32_t{0x1080});
    put(resources + 0x4c, std::uint32_t{92});
    const std::uint32_t info[] = {0xFEEF04BD, 0x10000, 16u << 16 | 15, 641u << 16 | 5178};
    std::memcpy(file.data() + resources + 0x80 + 40, info, sizeof info);
    return file;
}

TEST(FileVersion, IsReadFromTheResources) {
    const test::TemporaryFolder folder;
    const std::string whole = program();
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
