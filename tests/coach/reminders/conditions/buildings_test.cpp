/*
 * Checks what is known about turrets and inhibitors from the events of a match: whether one stands
 * near a point, who took one lately and how many are lost. The fixture starts at game time 1000,
 * and falls adds events to the same match that later questions read. Each test gets its own
 * fixture, but within a test the events pile up, so the order of the steps matters.
 */
#include "coach/reminders/conditions/buildings.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

constexpr MapPoint mid_inhibitor{3210, 3217}, between_nexus_turrets{1960, 2040};

struct FallenBuildings : testing::Test {
    WatchedMatch match;

    FallenBuildings() { match.game_time = 1000; }
    void falls(std::string_view event, std::string_view building, double time) {
        // The name of the event is also the key that holds the building, as in "TurretKilled":
        // "Turret_T1_C_03_A".
        match.happens(Json::object({{"EventName", event}, {event, building}, {"EventTime", time}}).to_text());
    }
    Truth near(MapPoint at, std::string_view team = "ORDER") {
        return match.ask([&](const ConditionContext& context) {
            return near_team_structure(buildings_of(context.pass.match), team, at);
        });
    }
};

TEST_F(FallenBuildings, StandUntilTheyFall) {
    EXPECT_EQ(near(mid_inhibitor), Truth::yes);
    EXPECT_EQ(near(mid_inhibitor, "CHAOS"), Truth::no);
    // This turret stays down for the rest of the test, so the next answers turn on the inhibitor.
    // It falls at 701: after 299 seconds it is surely down, after 300 it may be back, and only the
    // respawn event settles that.
    falls("TurretKilled", "Turret_T1_C_03_A", 600);
    falls("InhibKilled", "Barracks_T1_C1", 701);
    EXPECT_EQ(near(mid_inhibitor), Truth::no);
    match.game_time = 1001;
    EXPECT_EQ(near(mid_inhibitor), Truth::unknown) << "it may be back";
    falls("InhibRespawned", "Barracks_T1_C1", 1000.5);
    EXPECT_EQ(near(mid_inhibitor), Truth::yes);
    falls("TurretKilled", "Obelisk", 900);
    EXPECT_EQ(near(mid_inhibitor), Truth::unknown) << "nobody knows what fell";
}

TEST_F(FallenBuildings, OneOfTwoNexusTurretsIsNear) {
    falls("TurretKilled", "Turret_T1_C_01_A", 900);
    EXPECT_EQ(near(between_nexus_turrets), Truth::yes);
    falls("TurretKilled", "Turret_T1_C_02_A", 900);
    EXPECT_EQ(near(between_nexus_turrets), Truth::no);
}

TEST_F(FallenBuildings, BelongToABase) {
    EXPECT_TRUE(in_team_base_area("ORDER", {2600, 2600}));
    EXPECT_TRUE(in_team_base_area("ORDER", mid_inhibitor));
    EXPECT_FALSE(in_team_base_area("ORDER", {6000, 6000}));
    EXPECT_FALSE(in_team_base_area("CHAOS", {2600, 2600}));
}

// The team is the one that took the turret, not its owner: a T2 turret counts for "my". It fell 45
// seconds ago, which is still recent without a limit of its own but too long ago for 44.
TEST_F(FallenBuildings, FellJustNow) {
    falls("TurretKilled", "Turret_T2_L_03_A", 955);
    auto recent = [&](std::string_view condition) {
        return match.ask([&](const ConditionContext& context) {
            return evaluate_recent_structure_kill(parsed(condition), context);
        });
    };
    EXPECT_EQ(recent(R"({"team": "my"})"), Truth::yes);
    EXPECT_EQ(recent(R"({"team": "enemy"})"), Truth::no);
    EXPECT_EQ(recent(R"({"team": "my", "seconds": 44})"), Truth::no);
}

TEST_F(FallenBuildings, AreCounted) {
    falls("TurretKilled", "Turret_TOrder_L2_P3_1", 100);
    falls("TurretKilled", "Turret_TOrder_L2_P3_1", 100);
    falls("TurretKilled", "Turret_TOrder_L1_P3_1", 200);
    // One open inhibitor is enough for inhib_open below, although the condition carries a value of
    // 2. It falls at 300 and is taken as back at 600, where near_team_structure would still answer
    // unknown after the same 300 seconds.
    falls("InhibKilled", "Inhib_TChaos_L1_P1_1", 300);
    auto state = [&](std::string_view metric, std::string_view team, double time) {
        const Json condition = Json::object(
            {{"metric", metric}, {"team", team}, {"lane", "any"}, {"tier", "any"}, {"value", 2}, {"compare", "gte"}});
        match.game_time = time;
        return match.ask([&](const ConditionContext& context) { return evaluate_structure_state(condition, context); });
    };
    EXPECT_EQ(state("turrets_lost", "my", 400).truth, Truth::yes);
    EXPECT_EQ(state("turrets_lost", "my", 400).facts["turret_lane"], Json("MID"));
    EXPECT_EQ(state("turrets_lost", "enemy", 400).truth, Truth::no);
    EXPECT_EQ(state("inhib_open", "enemy", 599).truth, Truth::yes);
    EXPECT_EQ(state("inhib_open", "enemy", 600).truth, Truth::no) << "it is back";
    // The clock goes back before the events at 200 and 300, so the list no longer fits the time
    // and the count is not trusted.
    EXPECT_EQ(state("turrets_lost", "my", 150).truth, Truth::unknown) << "an event of the future";
}

}
}
