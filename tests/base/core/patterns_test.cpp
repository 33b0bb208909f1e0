/*
 * Checks matching of whole texts and parts, groups, repeated search and the refusal of a bad
 * expression.
 */
#include "base/core/patterns.hpp"
#include <gmock/gmock.h>
#include <string>

namespace tarnivel {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Pattern, MatchesAllOrPart) {
    const Pattern number(R"(\p{Nd}+)");
    // The last character is an Arabic-Indic digit, which \p{Nd} takes as well.
    EXPECT_TRUE(number.matches("12٣"));
    EXPECT_FALSE(number.matches("12a"));
    EXPECT_TRUE(number.is_in("a12"));
    EXPECT_FALSE(number.is_in(""));
}

TEST(Pattern, GivesGroups) {
    const Pattern tag(R"(([^# ]+)#(\w+)(!)?)");
    // A group that took no part gives an empty text, so the positions of the groups stay fixed.
    EXPECT_THAT(tag.match("召唤师#CN1"), ElementsAre("召唤师#CN1", "召唤师", "CN1", ""));
    EXPECT_THAT(tag.match("a#b c"), IsEmpty());
    EXPECT_THAT(tag.match("a#b!"), ElementsAre("a#b!", "a", "b", "!"));
    EXPECT_THAT(tag.find_all("by a#b! and c#d"), ElementsAre("a#b!", "c#d"));
    // The empty matches that x* allows before "a" and "b" are left out.
    EXPECT_THAT(Pattern("x*").find_all("axxbx"), ElementsAre("xx", "x"));
    EXPECT_THAT(Pattern("^a|b$").find_all("aab"), ElementsAre("a", "b"));
}

// A backtracking matcher would try exponentially many ways to split the a's before it gave up.
TEST(Pattern, TakesNoLongerForHardTexts) { EXPECT_FALSE(Pattern("(a*)*b").matches(std::string(100'000, 'a'))); }

TEST(Pattern, RefusesAWrongExpression) { EXPECT_THROW(Pattern("("), std::invalid_argument); }

}
}
