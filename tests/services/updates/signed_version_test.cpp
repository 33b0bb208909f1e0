#include "services/updates/signed_version.hpp"
#include <gtest/gtest.h>

namespace tarnivel::updates {
namespace {

std::string described(std::string_view version) {
    std::string file = "MZ...";
    const auto add = [&](std::string_view text) {
        for (const char letter : text) file.append({letter, '\0'});
        file.append(4, '\0');
    };
    add("ProductVersion");
    add(version);
    return file;
}

TEST(SignedVersion, IsTheOfferedOne) {
    const struct {
        std::string_view installer, comment, offered;
        bool fits;
    } cases[] = {
        {"MZ", "timestamp:1750000000\tfile:Tarnivel_1.2.3_x64-setup.exe", "1.2.3", true},
        {"MZ", "timestamp:1750000000\tfile:Tarnivel_1.2.3_x64-setup.exe", "1.2.4", false},
        {"MZ", "timestamp:1750000000\tfile:Tarnivel_1.2.3_x64-setup.exe", "1.2.30", false},
        {"MZ", "version:1.2.3-beta.20270110.1", "1.2.3-beta.20270110.1", true},
        {"MZ", "file:tarnivel-1.2.3-beta.20270110.1-setup.exe", "1.2.3-beta.20270110.2", false},
        {"MZ", "file:tarnivel-1.2.3-beta.20270110.1-setup.exe", "1.2.3", false},
        {"MZ", "file:tarnivel-1.2.3-setup.exe", "1.2.3", true},
        {"MZ", "timestamp:1750000000", "1.2.3", true},
        {"MZ", "file:setup.exe", "1.2.3", true},
        {"1.2.3.0", "", "1.2.3-beta.20270110.1", true},
        {"1.2.3.0", "timestamp:1750000000", "1.2.4", false},
        {"none", "", "1.2.4", true},
    };
    for (const auto& [installer, comment, offered, fits] : cases) {
        const std::string file = installer == "MZ" ? "MZ" : described(installer);
        EXPECT_EQ(check_signed_version(file, comment, offered).has_value(), fits) << installer << comment << offered;
    }
}

}
}
