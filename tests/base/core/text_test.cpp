/*
 * Checks the helpers for UTF-8 text: trimming, case, cutting, splitting and reading numbers.
 * Functions with ascii in their name leave other characters alone, while their counterparts follow
 * Unicode. The number readers take the whole text or nothing.
 */
#include "base/core/text.hpp"
#include <gmock/gmock.h>
#include <cmath>

namespace tarnivel {
namespace {

using testing::ElementsAre;

TEST(Text, TrimsUnicodeWhiteSpace) {
    EXPECT_EQ(trim("\xe3\x80\x80 \t a b \xc2\xa0\n"), "a b");
    EXPECT_EQ(trim(" \xe3\x80\x80 "), "");
    // A byte that isn't valid UTF-8 is no white space and ends the trimming.
    EXPECT_EQ(trim("\xff x"), "\xff x");
    EXPECT_EQ(ascii_trim(" \xe3\x80\x80 "), "\xe3\x80\x80");
}

TEST(Text, ChangesCase) {
    EXPECT_EQ(to_lower("ÄÖ İX Σ"), "äö i̇x σ");
    EXPECT_EQ(to_upper("straße"), "STRASSE");
    EXPECT_EQ(ascii_lower("ÄBC"), "Äbc");
    EXPECT_TRUE(ascii_equal("LeagueClientUx.exe", "LEAGUECLIENTUX.EXE"));
    EXPECT_FALSE(ascii_equal("ä", "Ä"));
}

TEST(Text, CutsBetweenCharacters) {
    EXPECT_EQ(first_characters("英雄联盟", 2), "英雄");
    EXPECT_EQ(count_characters("a英😀"), 3u);
    // The stray byte and the character cut off after two of its three bytes become one U+FFFD
    // each. The literals are split because the b would otherwise belong to the hex escape.
    EXPECT_EQ(repair_utf8("a\xff"
                          "b\xe8\x8b"),
              "a\xef\xbf\xbd"
              "b\xef\xbf\xbd");
    EXPECT_EQ(from_characters(U"a英😀"), "a英😀");
}

TEST(Text, Splits) {
    EXPECT_THAT(split("a,,b", ','), ElementsAre("a", "", "b"));
    EXPECT_THAT(split_white_space("  a \xe3\x80\x80 bc"), ElementsAre("a", "bc"));
    EXPECT_EQ(join({"a", "b"}, ", "), "a, b");
    EXPECT_EQ(replace_all("aXbX", "X", "XX"), "aXXbXX");
}

TEST(Text, ReadsWholeNumbersOnly) {
    EXPECT_EQ(parse_i64("+5"), 5);
    EXPECT_EQ(parse_i64("-9223372036854775808"), INT64_MIN);
    // 9223372036854775808 is one more than the largest value and is refused, not clamped.
    for (const char* text : {"", "+", "-", "+-5", " 5", "5 ", "5x", "9223372036854775808", "0x10"})
        EXPECT_EQ(parse_i64(text), std::nullopt) << text;
}

TEST(Text, ReadsFloats) {
    // Unlike whole numbers, floats out of range are accepted: too large gives infinity, too small
    // gives zero.
    const std::pair<const char*, std::optional<double>> cases[] = {
        {"1.5e2", 150.0},
        {"+.5", 0.5},
        {"5.", 5.0},
        {"-Infinity", -HUGE_VAL},
        {"1e999", HUGE_VAL},
        {"-1e999", -HUGE_VAL},
        {"1e-999", 0.0},
        {"1,5", {}},
        {"", {}},
        {"+", {}},
        {"+-1", {}},
        {"1e999x", {}},
        {" 1", {}},
        {"0x10", {}},
        {".", {}},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(parse_f64(text), expected) << text;
    // NaN equals nothing, itself included, so it can't stand in the table.
    EXPECT_TRUE(std::isnan(parse_f64("NaN").value()));
}

}
}
