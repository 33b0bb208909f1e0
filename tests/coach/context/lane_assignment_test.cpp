#include "coach/context/lane_assignment.hpp"
#include <gtest/gtest.h>
#include "services/bridge/champion_catalog.hpp"
#include "services/bridge/draft_choices.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(LaneAssignment, CorrectionsComeFirstThenThePositionThenTheDraft) {
    struct Case {
        const char *position, *drafted, *corrected;
        LaneAssignment expected;
    };
    const Case cases[] = {
        {"TOP", "{}", R"({"MIDDLE": "Ahri"})", {"MID", "manual"}},
        {"TOP", "{}", R"({"MID": "Ahri", "TOP": {"championKey": "Ahri"}})", {{}, "ambiguous"}},
        {"TOP", "{}", R"({"MID": "Ahri", "MIDDLE": "Ahri"})", {"MID", "manual"}},
        {"BOTTOM", "{}", R"({"ADC": "Jinx"})", {{}, "ambiguous"}},
        {"BOTTOM", "{}", R"({"ADC": null})", {"ADC", "official_live"}},
        {"", R"({"SUPPORT": "Ahri", "nowhere": "Ahri"})", "{}", {"SUPPORT", "assignment_fallback"}},
        {"NONE", R"({"SUPPORT": "Jinx"})", "null", {{}, "unknown"}},
        {"", R"({"SUPPORT": "Ahri", "TOP": "Ahri"})", "{}", {{}, "ambiguous"}},
    };
    for (const Case& c : cases) {
        const Json player = Json::object({{"championName", "Ahri"}, {"position", c.position}});
        EXPECT_EQ(resolve_lane_assignment(player, parsed(c.drafted), parsed(c.corrected)), c.expected)
            << c.position << c.drafted << c.corrected;
    }
}

TEST(LaneAssignment, CorrectionsNameChampionsAndRolesInOneWay) {
    bridge::BridgeState bridge;
    bridge::insert_champion_catalog_entry(bridge, 266, {"Aatrox", "Aatrox"});
    EXPECT_EQ(build_lane_assignment_lists(bridge).to_text(), R"({"enemyLaneAssignments":{},"myLaneAssignments":{}})");
    bridge.area<bridge::DraftChoices>().lock()->lane_correction =
        parsed(R"({"myLaneAssignments": {"top": 266, "jungle": "99999", "mid": "Ahri", "sup": true, "river": "Vi"}})");
    EXPECT_EQ(build_lane_assignment_lists(bridge)["myLaneAssignments"].to_text(),
              R"({"JUNGLE":null,"MID":"Ahri","SUPPORT":true,"TOP":"Aatrox"})");
}

}
}
