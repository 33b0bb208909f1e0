/*
 * Checks how a player's role is read from a text, from the many fields of a participant and from
 * match details. The inference weighs fields by rank and reports which one decided, its raw text
 * and a confidence. The authority passed in selects which fields are considered.
 */
#include "base/game/roles.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(Roles, ReadsTheRoleFromAText) {
    struct Case {
        const char *text, *expected;
    };
    // Support wins over a lane in the same text, so "support bot" isn't ADC. Short forms must fit
    // entirely: "JgL" is a jungler, "jgx" is nobody.
    const Case cases[] = {
        {" UTILITY ", "SUPPORT"}, {"duo_support", "SUPPORT"}, {"support bot", "SUPPORT"},
        {"BOTTOM", "ADC"},        {"duo_carry", "ADC"},       {"MIDDLE", "MID"},
        {"JgL", "JUNGLE"},        {"jgx", "UNKNOWN"},         {"Unselected", "UNKNOWN"},
        {"", "UNKNOWN"},
    };
    for (const Case& c : cases) EXPECT_EQ(match_role_label(match_role_from_text(c.text)), c.expected) << c.text;
}

TEST(Roles, InfersAParticipantsRole) {
    struct Case {
        const char *name, *participant, *authority, *label, *field, *raw;
        double confidence;
    };
    // Support also wins across fields, but only among equals: UTILITY in position beats TOP in
    // selectedPosition despite the lower confidence, whereas DUO_SUPPORT in the weaker role field
    // doesn't. Empty and null differ. An empty teamPosition lets the search go on to the next
    // field, while a null one hides the teamPosition in stats, so position answers with MID
    // instead of TOP.
    const Case cases[] = {
        {"champion select", R"({"assignedPosition":"utility"})", "draft_assigned", "SUPPORT", "assignedPosition",
         "utility", 0.96},
        {"which looks at nothing else", R"({"assignedPosition":"","position":"TOP"})", "draft_assigned", "UNKNOWN", "",
         "", 0.0},
        {"support in the second field", R"({"selectedPosition":"BOTTOM","selectedRole":"UTILITY"})", "official_in_game",
         "SUPPORT", "selectedRole", "UTILITY", 1.0},
        {"only the first chosen role counts", R"({"selectedRole":"MIDDLE.UTILITY"})", "official_in_game", "MID",
         "selectedRole", "MIDDLE.UTILITY", 0.94},
        {"empty position", R"({"teamPosition":"","individualPosition":"JUNGLE"})", "detail", "JUNGLE",
         "individualPosition", "JUNGLE", 0.96},
        {"null hides what the stats say", R"({"teamPosition":null,"stats":{"teamPosition":"TOP","position":"MID"}})",
         "detail", "MID", "position", "MID", 0.88},
        {"rank before support", R"({"selectedPosition":"TOP","role":"DUO_SUPPORT"})", "detail", "TOP",
         "selectedPosition", "TOP", 0.95},
        {"support among equal ranks", R"({"selectedPosition":"TOP","position":"UTILITY"})", "detail", "SUPPORT",
         "position", "UTILITY", 0.88},
        {"old hints", R"({"timeline":{"lane":"BOTTOM","role":"DUO_SUPPORT"}})", "detail", "SUPPORT", "role",
         "DUO_SUPPORT", 0.56},
    };
    for (const Case& c : cases) {
        const RoleCandidate role = infer_participant_role(parsed(c.participant), c.authority);
        EXPECT_EQ(match_role_label(role.role), c.label) << c.name;
        EXPECT_EQ(role.field, c.field) << c.name;
        // The raw text is reported as it stood: "MIDDLE.UTILITY" stays whole although only its
        // first part decided.
        EXPECT_EQ(role.raw, c.raw) << c.name;
        // Compared exactly, so the confidence has to be the stated constant and not the result of
        // a calculation that may round.
        EXPECT_EQ(role.confidence, c.confidence) << c.name;
    }
}

TEST(Roles, ReadsMatchDetails) {
    // The word none counts as no position, so the lane in stats is used. The answer is the lane's
    // own word in lower case.
    EXPECT_EQ(participant_role_from_match_detail(parsed(R"({"teamPosition":"none","stats":{"lane":"BOTTOM"}})")),
              "bottom");
    // This one names the role instead: UTILITY becomes support. A participant without a usable
    // field gives no value, not a word such as unknown.
    EXPECT_EQ(participant_role_key(parsed(R"({"teamPosition":"UTILITY"})")), "support");
    EXPECT_EQ(participant_role_key(parsed("{}")), std::nullopt);
}

}
}
