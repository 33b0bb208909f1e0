/*
 * Checks how an unnamed side is guessed from what the reminder is to say. phrase_of_likely_player
 * rewrites the condition, and phrase_of_lost_champion compares the old phrase with the new one to
 * recover a champion whose name was dropped. A last test checks the resource that lists usual
 * roles.
 */
#include "coach/reminders/authoring/likely_players.hpp"
#include <gtest/gtest.h>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::coach {
namespace {

TEST(LikelyPlayers, AreToldByWhatHeWantsToHear) {
    struct Case {
        // An empty last field means that no champion was lost in the rewriting.
        const char *said, *wanted, *meant, *also = "";
    };
    // The event matters as much as the advice: "don't push" points to our side when someone dies,
    // but to the enemy when someone respawns. For Vayne at level 6 with "Play safe", the phrase
    // becomes a game time of 390 seconds, so her name has to survive as a condition on the enemy
    // line-up.
    const Case cases[] = {
        {"哪方「亚索」阵亡", "Take tower", "敌方「亚索」阵亡"},
        {"哪方「盲僧」阵亡", "Don't go in", "我方「盲僧」阵亡"},
        {"哪方「布隆」阵亡", "I'm not allowed to walk up", "我方「布隆」阵亡"},
        {"哪方「盲僧」阵亡", "别推线", "我方「盲僧」阵亡"},
        {"哪方「亚索」复活", "别推线", "敌方「亚索」复活"},
        {"哪方「蒙多」等级达到11", "Group with him", "我方「蒙多」等级达到11"},
        {"哪方「薇恩」等级达到6", "Play safe", "也许：开局390秒", "敌方阵容有薇恩"},
        {"哪方「奎因」游走或消失且可能赶到我附近", "", "对面上单游走或消失且可能赶到我附近", "敌方阵容有奎因"},
        {"对面「芮尔」已经20秒没露头", "Back off", "对面辅助已经20秒没露头", "敌方阵容有芮尔"},
        {"对面「狗熊」已经20秒没露头", "Back off", "对面打野已经20秒没露头", "敌方阵容有狗熊"},
        {"敌方「狗熊」没有闪现", "上", "敌方「狗熊」没有闪现"},
        {"哪方「天使」等级达到16", "别跟她打了", "也许：开局1500秒", "敌方阵容有天使"},
        {"哪方「小法」阵亡", "我们家小法死了告诉我", "我方「小法」阵亡"},
        {"也许：哪方「芮尔」在下半区｜哪方「芮尔」在中路", "", "也许：对面辅助游走或消失且可能赶到我附近",
         "敌方阵容有芮尔"},
        {"也许：哪方「亚索」阵亡｜哪方「亚索」复活", "", "也许：敌方「亚索」阵亡｜敌方「亚索」复活"},
        {"哪方打野阵亡", "换线", "哪方打野阵亡"},
        {"哪方打野阵亡", "去打小龙", "敌方打野阵亡"},
        {"哪方打野阵亡", "别去河道", "我方打野阵亡"},
        {"哪方射手血量低于40%", "给盾", "我方射手血量低于40%"},
        {"我到6级", "Ward", "我到6级"},
        {"哪方上路防御塔被摧毁", "Go bot", "上路防御塔被摧毁"},
        {"哪方水晶被摧毁", "Go baron", "哪方水晶被摧毁"},
    };
    for (const Case& c : cases) {
        const std::string phrase = phrase_of_likely_player(c.said, {c.wanted, c.wanted});
        EXPECT_EQ(phrase, c.meant) << c.said << " " << c.wanted;
        EXPECT_EQ(phrase_of_lost_champion(c.said, phrase), c.also) << c.said;
    }
}

TEST(LikelyPlayers, HaveOneUsualRoleOrNone) {
    // One set serves all the roles, so a champion listed under two roles fails just like one
    // listed twice in the same role.
    std::set<std::string_view> seen;
    const Json roles = json_resource("reminders/usual_roles.json");
    for (const auto& [role, champions] : roles.members())
        for (const Json& champion : champions.items()) {
            // The list must use the keys themselves: an alias would be turned into something else
            // here.
            EXPECT_EQ(champion_key_from_alias(text_of(champion)), text_of(champion));
            EXPECT_TRUE(seen.insert(text_of(champion)).second) << text_of(champion);
        }
    // Without this, an empty list would pass, since the loops would have nothing to check.
    EXPECT_GT(seen.size(), 100u);
}

}
}
