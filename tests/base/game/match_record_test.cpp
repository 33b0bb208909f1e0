/*
 * Picks one player out of a match detail by puuid and flattens what is known into a single record,
 * with the shares worked out from the teammates and the entry of the team. Missing figures stay as
 * null members, so unknown can be told from zero. The last test reads game ids from records and
 * from request arguments.
 */
#include "base/game/match_record.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

// As the client tells a match: figures among the statistics, names apart.
const char* const client_detail = R"({
    "participantIdentities":[{"participantId":1,"player":{"puuid":"p-1"}},{"participantId":"2","player":{"puuid":" P-2 "}}],
    "participants":[
        {"participantId":1,"teamId":100,"stats":{"kills":15,"totalDamageDealtToChampions":30000}},
        {"participantId":2,"teamId":100,"championId":103,"spell1Id":4,"timeline":{"lane":"MIDDLE","role":"SOLO"},
         "stats":{"win":true,"kills":5,"deaths":2,"assists":10,"totalDamageDealtToChampions":"10000","turretKills":1,
                  "wardsPlaced":9,"firstBloodKill":"TRUE","playerAugment1":7,"playerAugment3":1000001,
                  "challenges":{"dragonTakedowns":2,"skillshotsHit":"30","unknown":1}}},
        {"participantId":3,"teamId":200,"stats":{"kills":9}}],
    "teams":[{"teamId":200,"dragonKills":9},{"teamId":100,"dragonKills":3,"towerKills":3,"baronKills":null}]})";

// The puuid is compared without regard to case or outer spaces, and the participantId "2" of that
// identity, though text, leads to participant 2.
TEST(MatchRecord, GathersOnePlayersMatch) {
    // Team 100 has 15 + 5 = 20 kills and 30000 + 10000 damage, so the damage share is 0.25 and the
    // participation (5 + 10) / 20 = 0.75. Three dragons and three towers make 6 objectives, of
    // which 2 dragons and 1 turret are 0.5. The numbers of team 200 stay out, and augment 1000001
    // is dropped. Damage is passed on as the text it was.
    EXPECT_EQ(build_participant_record(parsed(client_detail), "p-2"), parsed(R"({
        "championId":103,"championName":null,"participantId":2,"teamId":100,"spell1Id":4,"spell2Id":null,"win":true,
        "kills":5,"deaths":2,"assists":10,"totalMinionsKilled":null,"neutralMinionsKilled":null,
        "totalDamageDealtToChampions":"10000","totalDamageTaken":null,"item0":null,"item1":null,"item2":null,
        "item3":null,"item4":null,"item5":null,"item6":null,"goldEarned":null,"visionScore":null,"augmentIds":[7],
        "teamKills":20.0,"teamDamage":40000.0,"damageShare":0.25,"killParticipation":0.75,
        "firstBloodParticipation":true,"challengeStats":{"dragonTakedowns":2.0,"skillshotsHit":30.0},
        "controlWardsBought":null,"wardsPlaced":9.0,"wardsKilled":null,"dragonsParticipated":2.0,
        "baronsParticipated":null,"heraldsParticipated":null,"towersParticipated":1.0,"teamObjectives":6.0,
        "objectiveParticipation":0.5,"lane":"MIDDLE","role":"SOLO"})"));
}

TEST(MatchRecord, FindsThePlayer) {
    struct Case {
        const char *name, *detail, *puuid;
        const char* participant;  // null when there is no record
    };
    // A lone participant is taken whatever puuid was asked for; among several, a stranger gets no
    // record rather than a guess.
    const Case cases[] = {
        {"by the service's names",
         R"({"participants":[{"participantId":1,"puuid":"p-1"},{"participantId":2,"puuid":"P-2"}]})", "p-2", "2"},
        {"a stranger", R"({"participants":[{"participantId":1,"puuid":"p-1"},{"participantId":2}]})", "p-9", nullptr},
        {"the only one", R"({"participants":[{"participantId":4}]})", "p-9", "4"},
        {"nobody", R"({"participants":7})", "p-1", nullptr},
    };
    for (const Case& c : cases) {
        const Json record = build_participant_record(parsed(c.detail), c.puuid);
        EXPECT_EQ(record.is_null(), !c.participant) << c.name;
        EXPECT_EQ(record["participantId"].to_text(), c.participant ? c.participant : "null") << c.name;
    }
    // With kills at the top this is taken for a finished record and comes back unchanged, in spite
    // of its participants.
    const Json record = parsed(R"({"kills":1,"participants":[{"participantId":4}]})");
    EXPECT_EQ(build_participant_record(record, "p-1"), record) << "already one";
}

TEST(MatchRecord, TheTeamIsUnknownWhereThePlayerStandsAlone) {
    // A team of one would turn 5 kills and 10 assists into a participation of 3 and a damage share
    // of 1, so these members are there but null.
    const Json record = build_participant_record(
        parsed(
            R"({"participants":[{"participantId":1,"stats":{"kills":5,"assists":10,"totalDamageDealtToChampions":9}}]})"),
        "p-1");
    for (const char* key : {"teamKills", "teamDamage", "killParticipation", "damageShare"}) {
        EXPECT_TRUE(record.contains(key)) << key;
        EXPECT_TRUE(record[key].is_null()) << key;
    }
}

TEST(MatchRecord, SharesNeedSomethingToShare) {
    struct Case {
        const char *name, *player, *team;
        const char *participation, *objectives;
    };
    // 45 is a percentage, but 1 is already the whole and not one percent. With 0 objectives there
    // is nothing to divide by, so the participation is null. In the last case the nested tower
    // count of 4 and the flat baron count of 1 add up to 5, and one turret gives 0.2.
    const Case cases[] = {
        {"in percent", R"("objectiveParticipation":45)", R"("towerKills":2)", "0.45", "2.0"},
        {"as a share", R"("objectiveParticipation":1)", "", "1.0", "null"},
        {"nothing taken", R"("turretKills":1)", R"("towerKills":0)", "null", "0.0"},
        {"nested counts", R"("turretKills":1)", R"("objectives":{"tower":{"kills":4},"baron":{}},"baronKills":"1")",
         "0.2", "5.0"},
    };
    for (const Case& c : cases) {
        const std::string comma = *c.team ? "," : "";
        // The empty second participant keeps the player from standing alone, so the lookup has to
        // go by puuid.
        const Json detail = parsed(
            fmt::format(R"({{"participants":[{{"puuid":"p-1","teamId":100,{}}},{{}}],"teams":[{{"teamId":100{}{}}}]}})",
                        c.player, comma, c.team));
        const Json record = build_participant_record(detail, "p-1");
        EXPECT_EQ(record["objectiveParticipation"].to_text(), c.participation) << c.name;
        EXPECT_EQ(record["teamObjectives"].to_text(), c.objectives) << c.name;
        EXPECT_TRUE(record["killParticipation"].is_null()) << c.name;
    }
}

TEST(MatchRecord, ReadsAugmentsAsTheyWereListed) {
    // The list goes before the single playerAugment1. The text +5 is read as 5, but the text with
    // a leading space, 0 and 1000001 drop out, and so does the 10 after the 9.
    const Json record = build_participant_record(
        parsed(R"({"participants":[{"augmentIds":[3,"+5"," 6",0,1000001,9,10],"playerAugment1":1}]})"), "");
    EXPECT_EQ(record["augmentIds"], parsed("[3,5,9]"));
}

TEST(MatchRecord, ReadsWhichGameIsMeant) {
    // A gameId of null still hides the one in metadata, and 5.0 is not taken for a whole number,
    // while text with spaces around it is.
    const std::pair<const char*, int> records[] = {{R"({"gameId":null,"metadata":{"gameId":5}})", 0},
                                                   {R"({"metadata":{"gameId":" 5 "}})", 5},
                                                   {R"({"gameId":5.0})", 0}};
    for (const auto& [record, id] : records) EXPECT_EQ(match_game_id(parsed(record)), id) << record;
    // The first name present decides, so an unreadable gameId gives 0 although id is 9. A bare -4
    // is refused, yet an id of -3 inside an object goes through.
    const std::pair<const char*, int> requests[] = {{"[]", 0},
                                                    {"[123]", 123},
                                                    {R"([" 123 "])", 123},
                                                    {"[-4]", 0},
                                                    {R"([{"game_id":9}])", 9},
                                                    {R"([{"gameId":"x","id":9}])", 0},
                                                    {R"([{"id":-3}])", -3}};
    for (const auto& [arguments, id] : requests) {
        const Json list = parsed(arguments);
        EXPECT_EQ(request_game_id(list.items()), id) << arguments;
    }
}

}
}
