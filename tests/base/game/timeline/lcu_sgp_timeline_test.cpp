/*
 * Checks the conversion of an SGP timeline, whose frames lie under "json", to the shape the client
 * uses. A timeline with a list of frames at the top passes through untouched, while a wrapped one
 * is rebuilt member by member, with fixed names, kinds and defaults. Anything without a list of
 * frames becomes an empty timeline, so readers can rely on the list.
 */
#include "base/game/timeline/lcu_sgp_timeline.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

Json normalized(std::string_view frames) {
    return normalize_sgp_timeline(Json::object({{"json", Json::object({{"frames", parsed(frames)}})}}))["frames"];
}

TEST(SgpTimeline, LeavesWhatHasFramesAndNeedsAList) {
    // Even the bad frame 3 and the null events stay, since a list at the top is enough to leave
    // the whole value alone.
    const Json client = parsed(R"({"frames":[3,{"events":null}],"more":1})");
    EXPECT_EQ(normalize_sgp_timeline(client), client);
    for (const char* none : {R"({"frames":{}})", R"({"json":{"frames":7},"metadata":{}})", "null"})
        EXPECT_EQ(normalize_sgp_timeline(parsed(none)), parsed(R"({"frames":[]})")) << none;
}

TEST(SgpTimeline, GivesEveryMemberItsKind) {
    // Each odd value tries one rule: players whose keys disagree with their ids, numbers as text,
    // other spellings of field names, and containers of the wrong kind.
    const Json frames = normalized(R"([7,{"timestamp":"60000",
        "participantFrames":{
            "3":{"participantId":7,"totalGold":500,"level":"2"},
            "a":{"participantId":5,"xp":1},"b":{"participantId":"5.0000004","xp":2,"position":null},
            "c":{"participantId":0},"d":{}},
        "events":[{"type":null,"eventType":"CHAMPION_KILL","killerParticipantId":4,"assist_ids":[1],"winningTeam":100,
            "teamID":"200","extra":1,"victimDamageDealt":{},
            "victimDamageReceived":[{"basic":"WIN","type":"OTHER","name":" Ahri ","spellSlot":1,"trueDamage":3}]}]}])");
    // A frame that isn't an object still takes its place in the list, so later frames keep their
    // index.
    EXPECT_EQ(frames[0], parsed(R"({"events":[],"participantFrames":{},"timestamp":null})"));
    EXPECT_EQ(frames[1]["timestamp"].to_text(), "60000.0");

    const Json& players = frames[1]["participantFrames"];
    std::string keys;
    for (const auto& [key, player] : players.members()) keys += key + "=" + player["participantId"].to_text() + " ";
    // Players are filed under their own id: key "3" holds id 7 and becomes "7", and 5.0000004
    // becomes 5. An id of 0 or none can't serve as a key, so "c" and "d" keep theirs.
    EXPECT_EQ(keys, "5=5 7=7 c=0 d=null ");
    EXPECT_EQ(players["5"]["xp"], Json(2.0)) << "of two with one id the later";
    // A position that is given as null stays null, whereas a missing one becomes the point 0, 0,
    // as for player 7 below.
    EXPECT_TRUE(players["5"]["position"].is_null());
    EXPECT_EQ(players["7"], parsed(R"({"championStats":{},"currentGold":null,"damageStats":{},"goldPerSecond":null,
        "jungleMinionsKilled":null,"level":2,"minionsKilled":null,"participantId":7,"position":{"x":0,"y":0},
        "timeEnemySpentControlled":null,"totalGold":500.0,"xp":null})"));

    // A type that is present but null hides eventType, so the type is empty. Other spellings such
    // as killerParticipantId and assist_ids arrive under the fixed names, unknown fields are
    // dropped, and the object in victimDamageDealt becomes an empty list.
    EXPECT_EQ(frames[1]["events"][0], parsed(R"({"afterId":null,"assistingParticipantIds":[1],"beforeId":null,
        "bounty":null,"buildingType":"","creatorId":null,"goldGain":null,"itemId":null,"killStreakLength":null,
        "killType":"","killerId":4,"killerTeamId":null,"laneType":"","level":null,"levelUpType":"","monsterSubType":"",
        "monsterType":"","multiKillLength":null,"participantId":null,"position":{"x":0,"y":0},"realTimestamp":null,
        "shutdownBounty":null,"skillSlot":null,"teamId":200,"timestamp":null,"towerType":"","type":"",
        "victimDamageDealt":[],"victimDamageReceived":[{"basic":true,"magicDamage":null,"name":"Ahri",
            "participantId":null,"physicalDamage":null,"spellName":"","spellSlot":1,"trueDamage":3.0}],
        "victimId":null,"wardType":"","winningTeam":100.0})"));
}

TEST(SgpTimeline, CountsEvents) {
    // Only lists count, so 3 and 2 make 5, and the object and the missing member add nothing.
    const Json frames = parsed(R"([{"events":[1,2,3]},{"events":[1,2]},{"events":{"a":1}},{}])");
    EXPECT_EQ(count_timeline_events(frames.items()), 5U);
}

}
}
