#include "services/lcu/champ_select.hpp"
#include <gmock/gmock.h>
#include "base/core/text.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/lcu/mayhem_select.hpp"
#include "support/parsed.hpp"

namespace tarnivel::lcu {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(ChampSelect, ReadsLists) {
    EXPECT_THAT(champion_id_list(parsed(R"([5,3,3,"7",{"championId":9},{"championId":0},-1])")), ElementsAre(3, 5, 9));
    EXPECT_THAT(champion_id_list(parsed(R"({"a":[4],"b":7,"c":[2,4]})")), ElementsAre(2, 4));
    EXPECT_THAT(champion_id_list(parsed("7")), IsEmpty());
}

TEST(ChampSelect, ReadsTheTeamBuildersSession) {
    const std::string session = R"({"queueId":0,"championSelectState":{"queueId":2400,"localPlayerCellId":3,
        "cells":{"alliedTeam":[{"championId":266}]},"championBenchState":{"championIds":[7]},"subphase":"PLANNING",
        "inventoryDraft":{"subsetChampionIds":[2,1]}}})";
    const Json direct = team_builder_champ_select_session(parsed(session)).value();
    EXPECT_EQ(direct["queueId"], 2400);
    EXPECT_EQ(direct["localPlayerCellId"], 3);
    EXPECT_EQ(direct["timer"]["phase"], "PLANNING");
    EXPECT_EQ(direct["benchChampions"], parsed(R"([{"championId":7}])"));
    EXPECT_EQ(direct["championPool"], parsed("[1,2]"));
    EXPECT_EQ(direct["allowSubsetChampionPicks"], true);
    EXPECT_EQ(team_builder_champ_select_session(Json::object({{"payload", session}})), direct);

    EXPECT_FALSE(team_builder_champ_select_session(parsed(R"({"cells":{"alliedTeam":[{"championId":0}]}})")));
    EXPECT_FALSE(team_builder_champ_select_session("{broken"));
    const Json plain =
        team_builder_champ_select_session(parsed(R"({"cells":{"alliedTeam":[{"championId":1}]}})")).value();
    EXPECT_EQ(plain["allowSubsetChampionPicks"], false);
    EXPECT_EQ(plain["timer"]["phase"], "CHAMPION_SELECT");
}

TEST(ChampSelect, SumsUpThePicks) {
    struct Case {
        const char* what;
        const char* session;
        const char* expected;
    };
    const Case cases[] = {
        {"by cell, each cell once",
         R"({"myTeam":[{"cellId":1}],"theirTeam":[{"cellId":6}],"actions":[[
             {"type":" PICK ","completed":true,"actorCellId":1,"championId":157},
             {"type":"pick","completed":true,"actorCellId":1,"championId":2},
             {"type":"pick","completed":true,"actorCellId":6,"championKey":"None","key":"0","championId":"266"},
             {"type":"pick","completed":true,"actorCellId":9,"championId":3},
             {"type":"ban","completed":true,"actorCellId":1,"championId":4}]]})",
         "157 / 266"},
        {"without cells, each champion once",
         R"({"actions":[{"type":"pick","completed":true,"isAllyAction":true,"key":"Yasuo"},
                        {"type":"pick","completed":true,"isAllyAction":true,"key":"Yasuo"}]})",
         "Yasuo / "},
        {"five at most",
         R"({"actions":[[1,{"type":"pick","completed":true,"isAllyAction":false,"actorCellId":1,"championId":1},
             {"type":"pick","completed":true,"isAllyAction":false,"actorCellId":2,"championId":2},
             {"type":"pick","completed":true,"isAllyAction":false,"actorCellId":3,"championId":3},
             {"type":"pick","completed":true,"isAllyAction":false,"actorCellId":4,"championId":4},
             {"type":"pick","completed":true,"isAllyAction":false,"actorCellId":5,"championId":5},
             {"type":"pick","completed":true,"isAllyAction":false,"actorCellId":6,"championId":6}]]})",
         " / 1 2 3 4 5"},
        {"an action's own number is no champion",
         R"({"actions":[[{"type":"pick","completed":true,"isAllyAction":true,"id":12,"championId":0},
                         {"type":"pick","completed":true,"isAllyAction":true,"id":13,"championId":5}]]})",
         "5 / "},
        {"nobody has picked yet", R"({"myTeam":[{"championId":5}],"actions":[[{"type":"pick","completed":false}]]})",
         " / "},
        {"only bans: the teams tell",
         R"({"myTeam":[{"championId":5},{"championId":0}],"enemyTeam":[{"championId":6}],"actions":[[{"type":"ban"}]]})",
         "5 / 6"},
    };
    for (const Case& c : cases) {
        const auto summary = champ_select_draft_summary(parsed(c.session));
        EXPECT_EQ(join(summary.ally_picks, " ") + " / " + join(summary.enemy_picks, " "), c.expected) << c.what;
    }
}

struct MayhemSelect : testing::Test {
    bridge::BridgeInner inner;

    // The context of a session with these members in it
    Json context(std::string_view members) {
        return build_mayhem_champ_select_context(inner,
                                                 parsed(fmt::format(R"({{"gameId":7,"queueId":2400,{}}})", members)));
    }
    Json slots(const Json& context) {
        Json ids = Json::array();
        for (const Json& hero : context["draftSlotHeroes"].items()) ids.push(hero["id"]);
        return ids;
    }
};

TEST_F(MayhemSelect, ShowsTheBenchWithoutWhatThePlayerHolds) {
    inner.champion_catalog[10] = {"Kayle", "The Righteous"};
    const Json found = context(R"("localPlayerCellId":2,"myTeam":[{"cellId":2,"championId":20}],
        "benchChampions":[{"championId":10},{"championId":20},{"championId":20},{"championId":30}])");
    EXPECT_EQ(slots(found), parsed("[10,30]"));
    EXPECT_EQ(found["benchCount"], 4);
    EXPECT_EQ(found["poolSource"], "bench-fallback");
    EXPECT_EQ(found["benchHeroes"][0], parsed(R"({"id":10,"key":"Kayle","name":"The Righteous"})"));
    EXPECT_EQ(found["benchHeroes"][3], parsed(R"({"id":30,"key":"","name":""})"));
    EXPECT_EQ(found["sessionKey"], "mayhem-7");
    EXPECT_EQ(found["selectedChampionId"], 20);
}

TEST_F(MayhemSelect, OffersThreeOfTheBuildersChampions) {
    inner.teambuilder_subset_champion_ids = {1, 2, 3, 4, 5};
    const Json found = context(R"("myTeam":[{"cellId":2,"championId":2}])");
    EXPECT_EQ(slots(found), parsed("[1,2,3]"));
    EXPECT_EQ(found["poolHeroes"].size(), 4u);
    EXPECT_EQ(found["localPlayerChampionId"], Json());
    inner.teambuilder_subset_champion_ids.clear();
    EXPECT_EQ(slots(context(R"("myTeam":[])")), parsed("[]"));
}

TEST_F(MayhemSelect, TellsHoveredFromLocked) {
    const Json found = context(R"("localPlayerCellId":2,"myTeam":[{"cellId":2,"championId":0}],"actions":[[
        {"type":"pick","actorCellId":2,"championId":157},{"type":"pick","actorCellId":2,"championId":238},
        {"type":"pick","actorCellId":2,"championId":1,"completed":true},
        {"type":"pick","actorCellId":2,"championId":3,"completed":true},
        {"type":"pick","actorCellId":4,"championId":9,"completed":true}]])");
    EXPECT_EQ(found["hoveredChampionId"], 157);
    EXPECT_EQ(found["lockedChampionId"], 3);
    EXPECT_EQ(found["selectedChampionId"], 157);
    EXPECT_TRUE(build_mayhem_champ_select_context(inner, parsed(R"({"gameId":7,"queueId":420})")).is_null());
}

}
}
