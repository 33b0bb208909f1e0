#include "coach/reminders/conditions/buildings.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

constexpr MapPoint mid_inhibitor{3210, 3217}, between_nexus_turrets{1960, 2040};

struct Match {
    Json snapshot = Json::object(
        {{"gameData", Json::object({{"gameTime", 1000.0}})}, {"events", Json::object({{"Events", Json::array()}})}});

    void falls(std::string_view event, std::string_view building, double time) {
        snapshot.member("events").member("Events").push(
            Json::object({{"EventName", event}, {event, building}, {"EventTime", time}}));
    }
    Truth near(MapPoint at, std::string_view team = "ORDER") const {
        return near_team_structure(buildings_of(snapshot), team, at);
    }
};

TEST(Buildings, StandUntilTheyFall) {
    Match match;
    EXPECT_EQ(match.near(mid_inhibitor), Truth::yes);
    EXPECT_EQ(match.near(mid_inhibitor, "CHAOS"), Truth::no);
    match.falls("TurretKilled", "Turret_T1_C_03_A", 600);
    match.falls("InhibKilled", "Barracks_T1_C1", 701);
    EXPECT_EQ(match.near(mid_inhibitor), Truth::no);
    match.snapshot.member("gameData").set("gameTime", 1001.0);
    EXPECT_EQ(match.near(mid_inhibitor), Truth::unknown) << "it may be back";
    match.falls("InhibRespawned", "Barracks_T1_C1", 1000.5);
    EXPECT_EQ(match.near(mid_inhibitor), Truth::yes);
    match.falls("TurretKilled", "Obelisk", 900);
    EXPECT_EQ(match.near(mid_inhibitor), Truth::unknown) << "nobody knows what fell";
}

TEST(Buildings, OneOfTwoNexusTurretsIsNear) {
    Match match;
    match.falls("TurretKilled", "Turret_T1_C_01_A", 900);
    EXPECT_EQ(match.near(between_nexus_turrets), Truth::yes);
    match.falls("TurretKilled", "Turret_T1_C_02_A", 900);
    EXPECT_EQ(match.near(between_nexus_turrets), Truth::no);
}

TEST(Buildings, BelongToABase) {
    EXPECT_TRUE(in_team_base_area("ORDER", {2600, 2600}));
    EXPECT_TRUE(in_team_base_area("ORDER", mid_inhibitor));
    EXPECT_FALSE(in_team_base_area("ORDER", {6000, 6000}));
    EXPECT_FALSE(in_team_base_area("CHAOS", {2600, 2600}));
}

TEST(Buildings, FellJustNow) {
    Match match;
    match.falls("TurretKilled", "Turret_T2_L_03_A", 955);
    auto recent = [&](std::string_view condition) {
        return evaluate_recent_structure_kill(parsed(condition), match.snapshot, "ORDER");
    };
    EXPECT_EQ(recent(R"({"team": "my"})"), Truth::yes);
    EXPECT_EQ(recent(R"({"team": "enemy"})"), Truth::no);
    EXPECT_EQ(recent(R"({"team": "my", "seconds": 44})"), Truth::no);
    EXPECT_EQ(evaluate_recent_structure_kill(parsed(R"({"team": "my"})"), match.snapshot, ""), Truth::unknown);
}

}
}
