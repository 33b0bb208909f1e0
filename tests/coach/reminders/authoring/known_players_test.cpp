#include "coach/reminders/authoring/known_players.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(KnownPlayers, NeedNoSideOrRoleFromThePlayer) {
    const Json teams = parsed(R"({"myTeam": [{"championId": 64, "championKey": "LeeSin", "role": "JUNGLE"}],
                                  "enemyTeam": [{"championId": 157, "championKey": "Yasuo", "role": "MID"}]})");
    const std::pair<const char*, const char*> cases[] = {
        {"哪方「亚索」阵亡", "敌方「亚索」阵亡"},
        {"哪方「盲僧」阵亡", "我方「盲僧」阵亡"},
        {"敌方「亚索」没有闪现", "敌方中单没有闪现"},
        {"哪方「阿狸」阵亡", "哪方「阿狸」阵亡"},
        {"哪方打野阵亡", "哪方打野阵亡"},
        {"我到6级", "我到6级"},
    };
    for (const auto& [said, meant] : cases) EXPECT_EQ(phrase_in_match(said, teams), meant) << said;
    EXPECT_EQ(phrase_in_match("哪方「亚索」阵亡", {}), "哪方「亚索」阵亡");
}

}
}
