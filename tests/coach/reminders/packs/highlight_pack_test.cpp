/*
 * Checks how a single rule becomes a pack that can be passed on, what name it gets and which rules
 * give no pack. The cases start from lane_rule, a countergank call for the mid lane, and change a
 * few of its members.
 */
#include "coach/reminders/packs/highlight_pack.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

const Json lane_rule = parsed(R"({"id": "own", "name": "mine", "enabled": true, "text": "He comes.", "op": "and",
    "cooldownSec": 30, "conditions": [{"kind": "jungle_call", "call": "countergank", "lane": "mid", "objective": "any"}]})");

TEST(HighlightPacks, HoldTheOneRuleAndComeOutTheSameAgain) {
    const auto pack = rule_highlight_pack(lane_rule);
    ASSERT_TRUE(pack);
    // The name is derived from the condition; the rule itself is called mine.
    EXPECT_EQ((*pack)["name"], "反蹲提醒");
    ASSERT_EQ((*pack)["rules"].size(), 1u);
    EXPECT_EQ((*pack)["rules"][0]["name"], "反蹲提醒");
    EXPECT_FALSE((*pack)["rules"][0].contains("id"));
    // The packed rule goes in again and must give an equal pack, so anything that changed with
    // each round would fail here.
    EXPECT_EQ(rule_highlight_pack((*pack)["rules"][0]), pack);

    const auto roaming = rule_highlight_pack(changed(lane_rule, R"({"conditions": [{"kind": "enemy_role_unseen",
        "team": "enemy", "mode": "roam", "position": "MID"}]})"));
    ASSERT_TRUE(roaming);
    EXPECT_EQ((*roaming)["name"], "游走提醒");
}

TEST(HighlightPacks, LeaveOutWhatCantBePassedOn) {
    for (const char* change : {R"({"sessionOnly": true})", R"({"branches": []})", R"({"teachingOrigin": "imported"})",
                               R"({"text": "see https://example.com"})", R"({"conditions": [{"kind": "death"}]})"})
        EXPECT_FALSE(rule_highlight_pack(changed(lane_rule, change))) << change;
}

}
}
