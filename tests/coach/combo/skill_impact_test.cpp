/*
 * Checks that skill impacts become short English or Chinese lines in their given order.
 */
#include "coach/combo/skill_impact.hpp"
#include <gmock/gmock.h>
#include <cmath>

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

TEST(SkillImpact, TellsTheFirstEntriesInTens) {
    const std::vector<SkillImpact> entries{{"Q", 134.9}, {"R", 415.0}, {"E", 1.0}};
    EXPECT_THAT(skill_impact_lines(entries, true, 2),
                ElementsAre("missing Q leaves about 130", "missing R leaves about 420"));
    // Halves round away from zero, so -15 becomes -20; NAN is told as 0.
    const std::vector<SkillImpact> odd{{"Q", 4.9}, {"W", -15.0}, {"E", NAN}};
    EXPECT_THAT(skill_impact_lines(odd, false, 9), ElementsAre("Q空了剩约0", "W空了剩约-20", "E空了剩约0"));
}

}
}
