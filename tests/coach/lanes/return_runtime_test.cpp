/*
 * Plays a match tick by tick and checks when the return of a dead enemy to his lane is announced,
 * which fallen turrets end that, and which timers are shown meanwhile. The runtime writes what it
 * learns into match.state, and lane_return_timers and lane_return_event read it from there. A
 * change to the match therefore shows up only after another tick.
 */
#include "coach/lanes/return_runtime.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/lanes/laning_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The 7 in front of the colon is the match that timers() asks for; asking for 8 yields no timers.
std::vector<Json> tick(LaningMatch& match) { return run_lane_return_runtime(match.state, match.tick(), "7:me"); }

Json timers(const LaningMatch& match) { return lane_return_timers(match.state, "7", match.now, true); }

std::vector<std::string> shown(const LaningMatch& match) {
    std::vector<std::string> texts;
    // Held in a local so that it outlives the loop over its items.
    const Json display = timers(match);
    // Gives the role and the seconds left: a timer that expires 37'000 ms from now reads "MID 37".
    for (const Json& timer : display["timers"].items())
        texts.push_back(fmt::format("{} {}", text_of(timer["role"]),
                                    static_cast<double>(*timer["expiresAtMs"].as_u64() - match.now) / 1000));
    return texts;
}

struct Announced {
    double at = 0;  // game time
    Json decision;
};
// Ticks before it moves on, so the present moment is judged and end is not. On return the match
// stands at end or later, and that moment has had no tick yet.
std::vector<Announced> play_until(LaningMatch& match, double end) {
    std::vector<Announced> announced;
    for (; match.time < end; match.go_on())
        for (Json& decision : tick(match)) announced.push_back({match.time, std::move(decision)});
    return announced;
}

TEST(LaneReturns, AnOpponentIsAnnouncedOnceThirteenSecondsAhead) {
    struct Case {
        std::string_view role, enemy;
        double announced, arrives;
        const char* key;
    };
    // The match starts at 500. A mid laner with 20 seconds to wait is back at 500 + 20 + 17 = 537
    // and is announced at 524; on the side lanes the way takes 22, which gives 542 and 529. For
    // the support the enemy ADC stands for the bottom lane.
    for (const Case& c : {Case{"MID", "MID", 524, 537, "lane-return:mid:chaosmid:1"},
                          Case{"TOP", "TOP", 529, 542, "lane-return:top:chaostop:1"},
                          Case{"SUPPORT", "ADC", 529, 542, "lane-return:bot:chaosadc:1"}}) {
        LaningMatch match(c.role);
        match.kill(match.enemy(c.enemy), 20);
        const auto announced = play_until(match, 560);
        ASSERT_EQ(announced.size(), 1u) << c.role;
        EXPECT_EQ(announced[0].at, c.announced);
        const Json& decision = announced[0].decision;
        EXPECT_EQ(decision["eventKey"], c.key);
        EXPECT_EQ(decision["targetRole"], c.enemy);
        EXPECT_EQ(decision["arrivalAtGameTime"], c.arrives);
        EXPECT_EQ(*decision["expiresAtMs"].as_u64() - *decision["observedAtMs"].as_u64(), 13'000u);
    }
}

TEST(LaneReturns, EachLaneGoesByItsOwnOuterTurret) {
    struct Case {
        const char* turret;
        bool is_followed;
    };
    // The player is followed in mid. Names come in two forms, with T1 or T2 and with TOrder or
    // TChaos, and a name of either form can end the announcements.
    for (const Case& c :
         {Case{"Turret_T2_R_03_A", true}, Case{"Turret_TChaos_L0_P3_12", true}, Case{"Turret_T1_C_05_A", false},
          Case{"Turret_T2_C_03_A", false}, Case{"Turret_TOrder_L1_P3_12", false}, Case{"Turret_T2_C_04_A", true}}) {
        LaningMatch match;
        match.fell(c.turret);
        match.kill(match.enemy("MID"), 20);
        // 530 lies between the announcement at 524 and the arrival at 537, so a followed lane
        // still has its timer afterwards.
        EXPECT_EQ(play_until(match, 530).size(), c.is_followed ? 1u : 0u) << c.turret;
        EXPECT_EQ(timers(match)["available"], c.is_followed) << c.turret;
        EXPECT_EQ(timers(match)["timers"].size(), c.is_followed ? 1u : 0u) << c.turret;
    }
}

TEST(LaneReturns, ADecisionHoldsUntilHeIsBackOrDiesAgain) {
    LaningMatch match;
    match.kill(match.enemy("MID"), 20);
    const auto announced = play_until(match, 526);
    ASSERT_EQ(announced.size(), 1u);
    const Json& decision = announced[0].decision;
    EXPECT_TRUE(lane_return_event(match.state, decision, match.now));
    EXPECT_FALSE(lane_return_event(match.state, changed(decision, R"({"targetRole": "TOP"})"), match.now));
    // The moment of expiry itself no longer counts.
    EXPECT_FALSE(lane_return_event(match.state, decision, *decision["expiresAtMs"].as_u64()));

    // He dies again at about 526 and waits 25 seconds, so he is back near 568 and due to be
    // announced near 555, well before 580. The tick is needed for the state to learn of this
    // death.
    match.kill(match.enemy("MID"), 25);
    tick(match);
    EXPECT_FALSE(lane_return_event(match.state, decision, match.now));
    EXPECT_EQ(play_until(match, 580).size(), 1u) << "the next death is announced anew";
}

TEST(LaneReturns, AJunglerSeesAllLanesButOnlyWhoIsSure) {
    LaningMatch match("JUNGLE");
    for (const char* role : {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"}) match.kill(match.enemy(role), 30);
    // The context still assigns him to ADC, but without a position of his own he gets no timer.
    // The enemy jungler gets none either.
    match.enemy("ADC").set("position", "");
    match.context = parsed(R"({"enemyLaneAssignments": {"ADC": "CHAOSADC"}})");
    // A jungler is told nothing by announcement; he just has the timers, 30 + 17 seconds for mid
    // and 30 + 22 for the sides.
    EXPECT_THAT(tick(match), IsEmpty());
    EXPECT_THAT(shown(match), ElementsAre("MID 47", "SUPPORT 52", "TOP 52"));
    EXPECT_EQ(timers(match)["timers"][0], parsed(fmt::format(
                                              R"({{"id": "lane-return:mid:chaosmid:1",
                                                  "champion": "chaosmid",
                                                  "championNames": {{"zh-CN": null, "en-US": null}}, "role": "MID",
                                                  "expiresAtMs": {}, "observedAtMs": {}, "estimated": true,
                                                  "provesEnemyPosition": false}})",
                                              match.now + 47'000, match.now)));

    // Now two enemies claim TOP, and both lose their timers rather than one being picked.
    match.enemy("SUPPORT").set("position", "TOP");
    tick(match);
    EXPECT_THAT(shown(match), ElementsAre("MID 47")) << "two in one role";
    EXPECT_THAT(play_until(match, 560), IsEmpty());
}

TEST(LaneReturns, TimersThatAreOldOrOfAnotherMatchArentShown) {
    LaningMatch match;
    match.kill(match.enemy("MID"), 20);
    tick(match);
    EXPECT_THAT(shown(match), ElementsAre("MID 37"));
    // Timers stay available up to and including 3000 ms after the last tick.
    EXPECT_EQ(lane_return_timers(match.state, "7", match.now + 3000, true)["available"], true);
    EXPECT_EQ(lane_return_timers(match.state, "7", match.now + 3001, true)["available"], false);
    EXPECT_EQ(lane_return_timers(match.state, "8", match.now, true)["timers"], Json::array());

    match.snapshot.member("gameData").set("gameMode", "ARAM");
    tick(match);
    EXPECT_THAT(shown(match), IsEmpty());
}

}
}
