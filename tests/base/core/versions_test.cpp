/*
 * Checks semantic versions: which texts are accepted, how versions are ordered, and that an
 * accepted text comes back unchanged. The ordering covers build metadata as well, so it is finer
 * than precedence, which is compared by a method of its own. The last test feeds in random texts
 * to reach forms that the lists don't name.
 */
#include "base/core/versions.hpp"
#include <gtest/gtest.h>
#include <random>

namespace tarnivel {
namespace {

TEST(SemanticVersions, AcceptsWhatTheGrammarAllows) {
    // Numbers may be longer than 64 bits hold. Leading zeros are fine in build metadata, as in
    // "+001", but not in a numeric pre-release part such as "-01".
    for (const char* good : {"0.0.0", "1.2.3", "1.2.3-0", "1.2.3-a.1.-", "1.2.3--", "1.2.3+001", "1.2.3-rc.1+a-b.01",
                             "99999999999999999999999.0.1-99999999999999999999999"}) {
        auto version = SemanticVersion::parse(good);
        ASSERT_TRUE(version) << good;
        EXPECT_EQ(version->text(), good);
    }
    for (const char* bad : {"",       "1",      "1.2",      "1.2.3.4",    "01.2.3",         "1.02.3",   "1.2.00",
                            "1.2.3-", "1.2.3+", "1.2.3-01", "1.2.3-a..b", "1.2.3+a..b",     "1.2.3-a.", "1.2.3+a+b",
                            "v1.2.3", " 1.2.3", "1.2.3 ",   "1.-2.3",     "1.2.3-\xc3\xa4", "1.2.3-a_b"})
        EXPECT_FALSE(SemanticVersion::parse(bad)) << bad;
}

TEST(SemanticVersions, AreOrdered) {
    // The order of this list is the expected result. Numeric parts compare as numbers, so 9 comes
    // before 10, and stand below names; a release follows its pre-releases, and build metadata
    // follows the bare release. The last entry begins with 2^64, which would overflow to 0 in 64
    // bits.
    const char* rising[] = {"0.9.9",
                            "1.0.0-0",
                            "1.0.0-9",
                            "1.0.0-10",
                            "1.0.0-alpha",
                            "1.0.0-alpha.1",
                            "1.0.0-beta",
                            "1.0.0-beta.2",
                            "1.0.0-beta.11",
                            "1.0.0-rc.1",
                            "1.0.0",
                            "1.0.0+0",
                            "1.0.0+00",
                            "1.0.0+1",
                            "1.0.0+01",
                            "1.0.0+10",
                            "1.0.0+a",
                            "1.0.0+a.1",
                            "1.0.1",
                            "1.9.0",
                            "1.10.0",
                            "9.0.0",
                            "18446744073709551616.0.0"};
    // Each pair is compared both ways and each version with itself, so the order of the indices
    // must equal that of the versions.
    for (std::size_t a = 0; a < std::size(rising); ++a)
        for (std::size_t b = 0; b < std::size(rising); ++b)
            EXPECT_EQ(*SemanticVersion::parse(rising[a]) <=> *SemanticVersion::parse(rising[b]), a <=> b)
                << rising[a] << ' ' << rising[b];
    EXPECT_EQ(SemanticVersion::parse("1.0.0+a")->compare_precedence(*SemanticVersion::parse("1.0.0+b")),
              std::strong_ordering::equal);
}

TEST(SemanticVersions, AnyTextIsReadOrRefused) {
    // The fixed seed gives the same texts in each run, so a failure can be repeated.
    std::mt19937 random(1);
    // The signs that separate parts stand here twice to be drawn more often. The last byte isn't
    // valid UTF-8 by itself.
    const std::string_view characters = "0123456789..--++aZ \x80";
    int accepted = 0;
    for (int i = 0; i < 50'000; ++i) {
        // Half of the texts start from a valid version, as pure chance seldom makes one. Up to 11
        // characters follow.
        std::string text = i % 2 == 0 ? "" : "1.2.3";
        for (auto length = random() % 12; length > 0; --length) text += characters[random() % characters.size()];
        if (auto version = SemanticVersion::parse(text)) {
            ++accepted;
            EXPECT_EQ(version->text(), text);
            EXPECT_EQ(*version <=> *version, std::strong_ordering::equal);
        }
    }
    // Makes sure that the checks on accepted texts really ran.
    EXPECT_GT(accepted, 100);
}

}
}
