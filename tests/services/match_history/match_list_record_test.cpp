#include "services/match_history/match_list_record.hpp"
#include <gmock/gmock.h>
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/match_index.hpp"
#include "support/client_matches.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"

namespace tarnivel::match_history {
namespace {

TEST(MatchListRecord, TellsAMatchAsThePlayerPlayedIt) {
    const Json match = test::client_match(7);
    const Json record = build_local_match_record(match, " P-1 ");
    const Json expected =
        parsed(R"({"gameId":7,"championId":101,"win":true,"kills":5,"deaths":2,"assists":10,"teamId":100,
        "teamKills":20.0,"killParticipation":0.75,"opponentChampionId":106,"role":"TOP","lane":"TOP"})");
    for (const auto& [key, value] : expected.members()) EXPECT_EQ(record[key], value) << key;
    EXPECT_FALSE(record.contains("itemIds"));

    const Json alone = build_local_match_record(test::history_row(match), "p-1");
    EXPECT_EQ(alone["kills"], 5);
    for (const char* unknown : {"teamKills", "killParticipation", "damageShare", "opponentChampionId", "matchImpact"})
        EXPECT_TRUE(alone[unknown].is_null()) << unknown;
}

TEST(MatchListRecord, HasNeitherRoleNorOpponentWhereThereAreNoLanes) {
    Json match = test::client_match(7, "p-1", 450);
    match.set("gameMode", "ARAM");
    const Json record = build_local_match_record(match, "p-1");
    EXPECT_EQ(record["role"], "UNKNOWN");
    EXPECT_TRUE(record["opponentChampionId"].is_null());
    EXPECT_TRUE(record["opponentChampion"].is_null());

    const test::MatchDataFolder data;
    ASSERT_TRUE(match_store::store_canonical_match("riot:p-1", 7, "lcu", match));
    const Json stored = parsed(R"({"gameId":7,"role":"SUPPORT","opponentChampionId":19,"opponentChampion":"Warwick"})");
    const Json completed = enrich_local_match_entry(stored, "p-1");
    EXPECT_EQ(completed["role"], "UNKNOWN") << "an earlier release stored the row";
    EXPECT_FALSE(completed.contains("opponentChampionId"));
}

TEST(MatchListRecord, FindsTheOpponentByRoleThenByPosition) {
    struct Case {
        const char *name, *others;
        Json opponent;
    };
    const Case cases[] = {
        {"the same role", R"([{"lane":"BOTTOM","role":"X"},{"lane":"TOP"}])", 12},
        {"nobody", R"([{"lane":"MIDDLE"}])", {}},
        {"a mate", R"([{"lane":"TOP","teamId":100}])", {}},
    };
    for (const Case& c : cases) {
        Json match =
            parsed(R"({"gameId":7,"participants":[{"participantId":1,"puuid":"p-1","teamId":100,"lane":"TOP"}]})");
        int n = 10;
        const Json others = parsed(c.others);
        for (const Json& other : others.items()) {
            Json participant = parsed(R"({"teamId":200})");
            for (const auto& [key, value] : other.members()) participant.set(key, value);
            participant.set("championId", ++n);
            match.member("participants").push(std::move(participant));
        }
        EXPECT_EQ(build_local_match_record(match, "p-1")["opponentChampionId"], c.opponent) << c.name;
    }
}

TEST(MatchListRecord, IsCompletedFromWhatIsStored) {
    const test::MatchDataFolder data;
    const Json entry = parsed(R"({"gameId":"7","role":"","kills":5})");
    EXPECT_EQ(enrich_local_match_entry(entry, "p-1"), entry);
    EXPECT_FALSE(local_match_record_for_game("riot:p-1", 7));

    ASSERT_TRUE(match_store::store_canonical_match("riot:p-1", 7, "lcu", test::client_match(7)));
    ASSERT_TRUE(match_store::store_canonical_timeline("riot:p-1", 7, "sgp",
                                                      parsed(R"({"frames":[{"timestamp":0},{"timestamp":60000}]})")));
    const Json completed = enrich_local_match_entry(entry, "p-1");
    EXPECT_EQ(completed["role"], "TOP");
    EXPECT_EQ(completed["matchContextSummarySource"], "lcu");
    EXPECT_EQ(completed["combatTimelineSource"], "sgp");
    EXPECT_EQ(completed["gpiTimelineDerived"]["timelineFrames"], 2);

    EXPECT_EQ(local_match_record_for_game("riot:p-1", 7).value()["killParticipation"], 0.75);
    ASSERT_TRUE(match_store::store_match_summary("riot:p-1", "lcu", parsed(R"({"gameId":7,"kills":6})")));
    EXPECT_EQ(local_match_record_for_game("riot:p-1", 7).value()["kills"], 6);
    EXPECT_FALSE(local_match_record_for_game("riot:unbound", 7));

    ASSERT_TRUE(match_store::store_canonical_match("riot:stranger", 7, "lcu", test::client_match(7)));
    EXPECT_FALSE(local_match_record_for_game("riot:stranger", 7)) << "a match that he only looked at";
}

}
}
