#include "base/core/codecs.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

constexpr std::size_t plenty = 64 << 20;

TEST(Codecs, Hexadecimal) {
    EXPECT_EQ(to_hex(std::string_view("\x00\xff\x1a", 3)), "00ff1a");
    EXPECT_EQ(from_hex("00Ff1a"), std::string("\x00\xff\x1a", 3));
    for (const char* bad : {"0", "0g", "00 11", "0x"}) EXPECT_FALSE(from_hex(bad)) << bad;
}

TEST(Codecs, StrictBase64TakesOneFormOnly) {
    EXPECT_EQ(to_base64("\xfb\xff"), "+/8=");
    EXPECT_EQ(to_base64("\xfb\xff", Base64::url_safe, false), "-_8");
    EXPECT_EQ(from_base64("+/8="), "\xfb\xff");
    EXPECT_EQ(from_base64("-_8", Base64::url_safe, false), "\xfb\xff");
    EXPECT_EQ(from_base64(""), "");
    for (const char* bad : {"+/8", "-_8=", "+/8= ", "+/ 8=", "+/8==", "+/9=", "A", "====", "+/8=AAAA"})
        EXPECT_FALSE(from_base64(bad)) << bad;
    EXPECT_FALSE(from_base64("-_8=", Base64::url_safe, false));
}

TEST(Codecs, LenientBase64TakesAnyForm) {
    for (const char* good : {"+/8=", "-_8", "-_8=", " +/\r\n8=\t", "+/8"})
        EXPECT_EQ(from_any_base64(good), "\xfb\xff") << good;
    for (const char* bad : {"A", "+/8=AAAA", "+*8="}) EXPECT_FALSE(from_any_base64(bad)) << bad;
}

TEST(Codecs, CompressedDataIsReadBackWithinItsLimit) {
    struct Case {
        const char* name;
        std::string (*pack)(std::string_view);
        Result<std::string> (*unpack)(std::string_view, std::size_t);
    };
    const Case cases[] = {
        {"gzip", [](std::string_view data) { return gzip(data); }, gunzip},
        {"deflate", [](std::string_view data) { return deflate(data); }, inflate},
        {"raw", [](std::string_view data) { return deflate(data).substr(2, deflate(data).size() - 6); }, inflate_raw},
        {"zstd", [](std::string_view data) { return zstd(data); }, unzstd},
        {"brotli", [](std::string_view data) { return brotli(data, 5); }, unbrotli},
    };
    std::string text;
    for (int i = 0; i < 20'000; ++i) text += std::to_string(i * 7919) + "\n";
    for (const Case& c : cases) {
        for (const std::string& original : {std::string(), std::string("x"), text, std::string(3'000'000, '\0')}) {
            const std::string packed = c.pack(original);
            EXPECT_TRUE(c.unpack(packed, plenty) == original) << c.name << ' ' << original.size();
            EXPECT_TRUE(c.unpack(packed, original.size()) == original) << c.name << ' ' << original.size();
            if (!original.empty()) {
                EXPECT_EQ(c.unpack(packed, original.size() - 1).error().cause(), "too_large") << c.name;
            }
            EXPECT_EQ(c.unpack(packed.substr(0, packed.size() - 1), plenty).error().cause(), "corrupt") << c.name;
            EXPECT_EQ(c.unpack(packed + "!", plenty).error().cause(), "corrupt") << c.name;
        }
        EXPECT_EQ(c.unpack("", plenty).error().cause(), "corrupt") << c.name;
    }
    EXPECT_EQ(gunzip(gzip("one ") + gzip("two"), plenty), "one two");
}

}
}
