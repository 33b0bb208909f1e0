/*
 * Checks how a condition phrase is rewritten once the teams and the game time are known.
 * phrase_in_match returns the new phrase with a flag that the table checks alongside it, and
 * is_about_absent_champion tells whether a named champion can't be in the match. Without teams or
 * a time, little or nothing can be filled in.
 */
#include "coach/reminders/authoring/known_players.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(KnownPlayers, NeedNoSideOrRoleFromThePlayer) {
    const Json teams = parsed(R"({"myTeam": [{"championId": 64, "championKey": "LeeSin", "role": "JUNGLE"}],
                                  "enemyTeam": [{"championId": 157, "championKey": "Yasuo", "role": "MID"}]})");
    struct Case {
        const char *said, *meant;
        // Rows that leave this out expect false, as when only the side is filled in.
        bool is_for_match = false;
    };
    // With the time at 300, "120 seconds from now" becomes 300 + 120 = 420 seconds into the game,
    // and an uncertain pair that contains it shrinks to that one reading. A wrong side is
    // corrected from the teams: the enemy Lee Sin becomes ours. Ahri is in neither list, so her
    // side stays open.
    const Case cases[] = {
        {"哪方「亚索」阵亡", "敌方「亚索」阵亡"},
        {"哪方「盲僧」阵亡", "我方「盲僧」阵亡"},
        {"敌方「亚索」没有闪现", "敌方中单没有闪现", true},
        {"对面「亚索」血量低于{missing_a}%", "对面中单血量低于{missing_a}%", true},
        {"敌方「亚索」{missing_a}秒内复活", "敌方「亚索」{missing_a}秒内复活"},
        {"哪方「阿狸」阵亡", "哪方「阿狸」阵亡"},
        {"哪方打野阵亡", "哪方打野阵亡"},
        {"我到6级", "我到6级"},
        {"从现在起120秒", "开局420秒", true},
        {"也许：从现在起120秒｜开局120秒", "开局420秒", true},
        {"哪方「亚索」在上半区", "也许：对面中单游走或消失且可能赶到我附近", true},
        {"哪方「盲僧」在上半区", "我方打野在上半区", true},
        {"敌方「盲僧」购买装备编号3031", "我方「盲僧」购买装备编号3031"},
        {"也许：敌方「亚索」没有闪现", "也许：敌方中单没有闪现", true},
        {"哪方「亚索」等级达到6", "也许：开局390秒"},
        {"哪方「盲僧」等级达到6", "我方「盲僧」等级达到6"},
        {"哪方「亚索」回家了", "也许：对面中单已经20秒没露头", true},
        {"对面打野游走或消失且可能赶到我附近", "对面打野最快14秒能到我（按5秒内的露头算）"},
        {"对面射手游走或消失且可能赶到我附近", "也许：对面射手已经20秒没露头"},
        {"对面辅助游走或消失且可能赶到我附近", "对面辅助游走或消失且可能赶到我附近"},
    };
    for (const Case& c : cases) {
        const auto [phrase, is_for_match] = phrase_in_match(c.said, teams, 300);
        EXPECT_EQ(phrase, c.meant) << c.said;
        EXPECT_EQ(is_for_match, c.is_for_match) << c.said;
    }
    EXPECT_FALSE(is_about_absent_champion("哪方「阿狸」阵亡", teams)) << "not all are known";
    EXPECT_EQ(phrase_in_match("哪方「亚索」阵亡", {}, {}).phrase, "哪方「亚索」阵亡");
    EXPECT_EQ(phrase_in_match("从现在起120秒", {}, {}).phrase, "也许：开局120秒") << "nobody knows when that is";
    EXPECT_EQ(phrase_in_match("也许：从现在起120秒｜开局120秒", {}, {}).phrase, "也许：开局120秒");
}

TEST(KnownPlayers, AreAllWhoCanDieInThisMatch) {
    const auto team = [](std::vector<const char*> champions) {
        Json players = Json::array();
        // Only the key is set, so the answers below have to come without a role or champion
        // number.
        for (const char* champion : champions) players.push(Json::object({{"championKey", champion}}));
        return players;
    };
    // Five players on both sides make the match complete. Only then does a name that isn't listed
    // prove that the champion is absent.
    const Json teams = Json::object({{"myTeam", team({"Garen", "LeeSin", "Ahri", "Jinx", "Leona"})},
                                     {"enemyTeam", team({"Darius", "Vi", "Yasuo", "Caitlyn", "Lux"})}});
    EXPECT_TRUE(is_about_absent_champion("哪方「卡特」阵亡", teams));
    EXPECT_FALSE(is_about_absent_champion("哪方「亚索」阵亡", teams));
    // A role names no champion, so it can't be about an absent one.
    EXPECT_FALSE(is_about_absent_champion("敌方打野阵亡", teams));
}

}
}
