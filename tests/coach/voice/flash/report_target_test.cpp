/*
 * Checks how the words of a subject become one enemy role, or a reason why they don't. The
 * ordinary reader forgives small slips in a champion's name and falls back on "unnamed" when just
 * the enemy side is meant. The strict reader serves guessed lines and wants an English enemy mark
 * followed by an exact name or role.
 */
#include "coach/voice/flash/report_target.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

std::string text_of_target(const FlashTarget& target) {
    // Indexed by the value of kind, so the order has to follow the enum.
    constexpr const char* kinds[] = {"no enemy", "unclear", "unnamed", ""};
    return target.kind == FlashTarget::one_role ? std::string(match_role_label(target.role)) : kinds[target.kind];
}

// The enemies: Kai'Sa, Zed, Ahri and Yasuo; the own team has Lux and Ekko.
const SpokenNames names{{NameKeys{}, {"zed", "劫"}, {"ahri", "阿狸"}, {"kaisa"}, {"yasuo"}}, {"lux", "ekko"}};

TEST(FlashTarget, IsReadFromTheLeft) {
    struct Case {
        const char *subject, *expected;
    };
    // A champion and a role together must agree: Ahri is in MID, so "enemy ahri jungle" is
    // unclear. Slips are matched against the own team too, or "eko" might be charged to an enemy.
    const Case cases[] = {
        {"对面中单", "MID"},
        {"对面", "unnamed"},
        {"lane opponent", "unnamed"},
        {"mid top", "unclear"},
        {"enemy mid and top", "unclear"},
        {"mid and top", "no enemy"},
        {"the enemy jungler has just", "JUNGLE"},
        {"对面下路辅助", "SUPPORT"},
        {"enemy ad carry", "ADC"},
        {"zed", "JUNGLE"},
        {"zeds", "JUNGLE"},
        {"zed's", "no enemy"},
        {"kai'sa", "ADC"},
        {"对面的劫", "JUNGLE"},
        {"yasou", "SUPPORT"},
        {"ahrii", "MID"},
        {"ari", "MID"},
        {"ze", "no enemy"},
        {"eko", "unclear"},  // one of ours, misheard
        {"enemy ahri jungle", "unclear"},
        {"enemy ahri mid", "MID"},
        {"lux", "no enemy"},
        {"lux ahri", "no enemy"},
        {"wait zed", "no enemy"},
        {"", "unclear"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(text_of_target(resolve_flash_target(c.subject, names)), c.expected) << c.subject;
}

TEST(FlashTarget, AGuessedLineMustNameAnEnemyToTheLetter) {
    struct Case {
        const char *subject, *expected;
    };
    // Unlike above, "zeds" isn't forgiven here, and a bare "zed" or a Chinese mark isn't enough.
    const Case cases[] = {
        {"enemy mid", "MID"},     {"the enemy zed", "JUNGLE"},  {"enemy zeds", "unclear"}, {"enemy mids", "unclear"},
        {"对面", "no enemy"},     {"对面中单", "no enemy"},     {"zed", "no enemy"},       {"their", "unclear"},
        {"the enemy", "unclear"}, {"enemy mid has", "unclear"}, {"enemy just mid", "MID"}, {"enemymid", "no enemy"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(text_of_target(resolve_marked_flash_target(c.subject, names)), c.expected) << c.subject;
}

}
}
