#include "coach/reminders/conditions/event_conditions.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

const Json players = parsed(R"([{"riotId": "Abc#EUW", "team": "ORDER", "championName": "Ahri"},
    {"riotIdGameName": "Foe", "riotIdTagLine": "KR", "team": "CHAOS", "championName": "Zed"},
    {"riotId": "Twin#1", "team": "CHAOS"}, {"riotId": "twin#2", "team": "CHAOS"}])");

TEST(EventConditions, MatchTheFirstNewEventThatFits) {
    const Json events = parsed(R"([{"EventID": 0, "EventName": "BaronKill", "KillerName": "Foe"},
        {"EventID": 1, "EventName": "BaronKill", "KillerName": "Abc"},
        {"EventID": 2, "EventName": "DragonKill", "KillerName": "Foe", "DragonType": "Fire"},
        {"EventID": 3, "EventName": "TurretKilled", "KillerName": "Minion", "TurretKilled": "Turret_TOrder_L2_P3_1"}])");
    auto found = [&](double cursor, std::string_view condition) {
        const Json* event =
            find_matching_event({cursor}, events.items(), parsed(condition), {players.items(), "ORDER", {}});
        return event ? (*event)["EventID"].as_i64().value() : -1;
    };
    EXPECT_EQ(found(-1, R"({"event": "BaronKill", "byTeam": "my", "actorFilter": false})"), 1);
    EXPECT_EQ(found(0, R"({"event": "BaronKill", "byTeam": "enemy", "actorFilter": false})"), -1);
    EXPECT_EQ(found(0, R"({"event": "DragonKill", "dragonType": "fire", "actorFilter": false})"), 2);
    EXPECT_EQ(found(0, R"({"event": "DragonKill"})"), -1) << "none of the actors";
    EXPECT_EQ(
        found(0, R"({"event": "TurretKilled", "structureTeam": "my", "turretTier": "outer", "actorFilter": false})"),
        3);
    EXPECT_EQ(latest_event_id(events.items()), 3);
}

}
}
