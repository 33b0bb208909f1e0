/*
 * Checks how find_matching_event picks an event from a match by its id, team, dragon type or
 * building. All questions go to one match with four events, and the cursor decides which of them
 * still count as new.
 */
#include "coach/reminders/conditions/event_conditions.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(EventConditions, MatchTheFirstNewEventThatFits) {
    const Json snapshot = parsed(R"({"activePlayer": {"riotId": "Abc#EUW"}, "gameData": {"gameTime": 1600.0},
        "allPlayers": [{"riotId": "Abc#EUW", "team": "ORDER", "championName": "Ahri"},
            {"riotIdGameName": "Foe", "riotIdTagLine": "KR", "team": "CHAOS", "championName": "Zed"},
            {"riotId": "Twin#1", "team": "CHAOS"}, {"riotId": "twin#2", "team": "CHAOS"}],
        "events": {"Events": [
            {"EventID": 0, "EventTime": 1300.0, "EventName": "BaronKill", "KillerName": "Foe"},
            {"EventID": 1, "EventTime": 1400.0, "EventName": "BaronKill", "KillerName": "Abc"},
            {"EventID": 2, "EventTime": 1410.0, "EventName": "DragonKill", "KillerName": "Foe", "DragonType": "Fire"},
            {"EventID": 3, "EventTime": 1420.0, "EventName": "TurretKilled", "KillerName": "Minion",
             "TurretKilled": "Turret_TOrder_L2_P3_1"}]}})");
    const LiveMatch match = read_live_match(snapshot);
    // Only ids above the cursor are new: -1 admits event 0, while 0 hides it. The last argument is
    // an empty list of actors, so a condition must set actorFilter to false to find anything. No
    // event and an event without an id look the same here.
    auto found = [&](double cursor, std::string_view condition) -> std::optional<std::uint64_t> {
        const LiveEvent* event = find_matching_event({cursor}, match, parsed(condition), {});
        return event ? event->id : std::nullopt;
    };
    // Event 0 is new as well but was made by the enemy, so the search goes on to event 1.
    EXPECT_EQ(found(-1, R"({"event": "BaronKill", "byTeam": "my", "actorFilter": false})"), 1);
    EXPECT_EQ(found(0, R"({"event": "BaronKill", "byTeam": "enemy", "actorFilter": false})"), std::nullopt);
    EXPECT_EQ(found(0, R"({"event": "DragonKill", "dragonType": "fire", "actorFilter": false})"), 2);
    EXPECT_EQ(found(0, R"({"event": "DragonKill"})"), std::nullopt) << "none of the actors";
    EXPECT_EQ(
        found(0, R"({"event": "TurretKilled", "structureTeam": "my", "turretTier": "outer", "actorFilter": false})"),
        3);
    EXPECT_EQ(latest_event_id(match), 3);
}

}
}
