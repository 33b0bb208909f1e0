/*
 * Runs stored values of many shapes through normalize_beta_coach_features and compares one field
 * of each result, picked by JSON pointer. The input may be null, empty, flat, or wrapped in roles
 * or settings, and the flag passed beside it tells whether the repair of an all-off MID may still
 * happen. Each result must have the same size and survive a second pass unchanged.
 */
#include "services/settings/beta_coach_features.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::settings {
namespace {

TEST(BetaCoachFeatures, AnyStoredShapeBecomesOneDocument) {
    const char* const all_off =
        R"({"openingMainline": false, "midLateMainline": false, "liveBubbles": false, "statusLights": false})";
    struct Case {
        const char* name;
        std::string stored;
        bool migrated;
        const char* pointer;
        // Compared with the compact JSON text of the field, so texts keep their quotes and object
        // keys stand in alphabetical order.
        const char* value;
    };
    const Case cases[] = {
        {"default", "{}", false, "/MID",
         R"({"liveBubbles":true,"midLateMainline":true,"openingMainline":true,"statusLights":false})"},
        {"jungle default", "null", true, "/JUNGLE/statusLights", "true"},
        {"lower-case role", R"({"roles": {"mid": {"liveBubbles": false}}})", false, "/MID/liveBubbles", "false"},
        {"an upper-case one hides it", R"({"roles": {"MID": 1, "mid": {"liveBubbles": false}}})", false,
         "/MID/liveBubbles", "true"},
        {"no boolean", R"({"TOP": {"liveBubbles": "false"}})", false, "/TOP/liveBubbles", "true"},
        {"everything off is repaired for MID", R"({"MID": )" + std::string(all_off) + "}", false, "/MID/statusLights",
         "true"},
        {"but not later", R"({"MID": )" + std::string(all_off) + "}", true, "/MID/liveBubbles", "false"},
        {"nor for others", R"({"TOP": )" + std::string(all_off) + "}", false, "/TOP/liveBubbles", "false"},
        {"difficulty", R"({"questDifficulty": " Hardcore "})", false, "/questDifficulty", "\"hard\""},
        {"unknown difficulty", R"({"questDifficulty": "advance"})", false, "/questDifficulty", "\"standard\""},
        {"difficulty among the settings", R"({"settings": {"questDifficulty": "light"}})", false, "/questDifficulty",
         "\"easy\""},
        {"hidden by a present one", R"({"quest_difficulty": null, "settings": {"questDifficulty": "easy"}})", false,
         "/questDifficulty", "\"standard\""},
        {"display", R"({"quest_display_mode": " Quiet "})", false, "/questDisplayMode", "\"minimal\""},
        {"full display", R"({"questDisplayMode": "FULL"})", false, "/questDisplayMode", "\"detailed\""},
    };
    for (const Case& c : cases) {
        const Json normal = normalize_beta_coach_features(parsed(c.stored), c.migrated);
        EXPECT_EQ(normal.at_pointer(c.pointer).to_text(), c.value) << c.name;
        // The count is the same for null and for wrapped input, so absent members are filled in
        // and a wrapper such as roles adds nothing.
        EXPECT_EQ(normal.size(), 7u) << c.name;
        // The second pass has to say true: with false, the all-off MID that "but not later" keeps
        // would be repaired now and differ from the first result.
        EXPECT_EQ(normalize_beta_coach_features(normal, true), normal) << c.name;
    }
}

}
}
