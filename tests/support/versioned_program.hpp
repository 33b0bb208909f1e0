/*
 * Builds a PE image of 1024 bytes in memory: headers in the first 0x200, then one section with
 * nested resource directories and the version. Numbers are copied in the host's byte order, so it
 * takes a little-endian machine, and the type given to put decides how many bytes are written.
 */
#pragma once
#include <cstdint>
#include <cstring>
#include <string>

namespace tarnivel::test {

// A Windows program of one section, which holds nothing but its version
inline std::string versioned_program(std::uint32_t major, std::uint32_t minor, std::uint32_t build,
                                     std::uint32_t revision) {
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
    // Each directory takes 0x18 bytes, 16 of header and 8 for its one entry, so the second starts
    // at 0x18, the third at 0x30, and the data entry follows at 0x48.
    const std::uint32_t places[] = {0x18, 0x30, 0x48};
    for (std::size_t level = 0; level < 3; ++level) {
        const std::size_t directory = resources + 0x18 * level;
        put(directory + 14, std::uint16_t{1});
        put(directory + 16, std::uint32_t{level == 0 ? 16u : 1u});
        // The high bit says that the offset leads to another directory; the last level leads to
        // the data entry.
        put(directory + 20, level < 2 ? 0x80000000 | places[level] : places[level]);
    }
    // An address once loaded: the section goes from 0x200 in the file to 0x1000, so this is 0x280
    // in the file.
    put(resources + 0x48, std::uint32_t{0x1080});
    put(resources + 0x4c, std::uint32_t{92});
    // Two parts share a number, so each must fit into 16 bits: 2.5 becomes 0x00020005.
    const std::uint32_t info[] = {0xFEEF04BD, 0x10000, major << 16 | minor, build << 16 | revision};
    std::memcpy(file.data() + resources + 0x80 + 40, info, sizeof info);
    return file;
}

}
