/*
 * Turns names of roles and lanes into fixed codes, and codes into labels, with no answer for
 * partial or unknown words.
 */
#include "base/game/lane_roles.hpp"
#include <gmock/gmock.h>

namespace tarnivel {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(LaneRoles, UnderstandWholeNamesOnly) {
    using Text = std::optional<std::string_view>;
    struct Case {
        const char* text;
        Text role, role_text, lane;
    };
    // The Chinese word is understood by normalize_role but not by normalize_role_text. Support has
    // a role here but no lane, though role_lane_word places it in bot.
    const Case cases[] = {
        {" utility ", "SUPPORT", "SUPPORT", {}},
        {"Middle", "MID", "MID", "mid"},
        {"下路", "ADC", {}, "bot"},
        {"TopLane", "TOP", "TOP", "top"},
        {"BOTTOM ", "ADC", "ADC", "bot"},
        {"jug", "JUNGLE", "JUNGLE", {}},
        {"botlane", {}, {}, {}},
        {"support2", {}, {}, {}},
        {"", {}, {}, {}},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(normalize_role(c.text), c.role) << c.text;
        EXPECT_EQ(normalize_role_text(c.text), c.role_text) << c.text;
        EXPECT_EQ(normalize_lane(c.text), c.lane) << c.text;
    }
}

TEST(LaneRoles, NameLanesAndTheirRoles) {
    EXPECT_EQ(role_lane_word("辅助"), "bot");
    EXPECT_EQ(role_lane_word("jungle"), std::nullopt);
    EXPECT_THAT(lane_role_codes("bot"), ElementsAre("ADC", "SUPPORT"));
    // Codes and labels need the exact lower-case lane word; "TOP" gets the general label below.
    EXPECT_THAT(lane_role_codes("Top"), IsEmpty());
    EXPECT_EQ(lane_label_zh("top"), "上路");
    EXPECT_EQ(lane_label_zh("TOP"), "目标路");
}

}
}
