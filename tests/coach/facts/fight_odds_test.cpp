/*
 * Builds a ten-player match as JSON, changes levels, items, champions or events, and checks the
 * points, verdict and reasons that assess_fight_odds gives for chosen players of each side. The
 * snapshot belongs to the fixture and is read anew by every odds() call, so changes pile up within
 * a test and the order of its lines matters.
 */
#include "coach/facts/fight_odds.hpp"
#include <gmock/gmock.h>
#include "coach/facts/objective_buffs.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::Contains;
using testing::ElementsAre;

struct FightOddsTest : testing::Test {
    Json snapshot = parsed(R"({"activePlayer": {"riotId": "P0#1"}, "events": {"Events": []}, "allPlayers": [],
                               "gameData": {"gameVersion": "16.15.1"}})");

    FightOddsTest() {
        for (int i = 0; i < 10; ++i)
            snapshot.member("allPlayers")
                .push(Json::object({{"riotId", fmt::format("P{}#1", i)},
                                    {"team", i < 5 ? "ORDER" : "CHAOS"},
                                    {"championName", "Ahri"},
                                    {"isDead", false},
                                    {"level", 8},
                                    {"items", Json::array()}}));
    }
    Json& player(std::size_t index) { return snapshot.member("allPlayers").item(index); }
    // The killer is named without the "#1" of the riotId. EventID is the list's size before the
    // push, so ids run 0, 1, 2 in order of adding, whatever the times.
    void happens(std::string_view name, double time, int killer, Json more = Json::object()) {
        Json& events = snapshot.member("events").member("Events");
        more.set("EventID", events.size());
        more.set("EventName", name);
        more.set("EventTime", time);
        more.set("KillerName", fmt::format("P{}", killer));
        events.push(std::move(more));
    }
    FightOdds odds(std::vector<std::size_t> allies, std::vector<std::size_t> enemies, double time = 700) {
        return assess_fight_odds({live_match(snapshot), time}, {allies, enemies});
    }
};

TEST_F(FightOddsTest, CompareLevelsGoldAndPhase) {
    // An ally index given twice does not tip the fight against one enemy.
    EXPECT_EQ(odds({0, 0}, {5}).verdict(), FightVerdict::even);
    player(0).set("level", 9);
    player(1).set("level", 10);
    // Levels 9 and 10 against 8 and 8 average 1.5 ahead.
    EXPECT_EQ(odds({0, 1}, {5, 6}).level_points, 2);
    EXPECT_EQ(odds({5 - 5, 2}, {5, 6}).level_points, 0) << "half a level";
    player(5).set("items", parsed(R"([{"itemID": 3115, "price": 500, "count": 1}])"));
    EXPECT_EQ(odds({2}, {5}).equipment_points, -1);
    EXPECT_EQ(odds({2}, {5}).verdict(), FightVerdict::unfavorable);
    EXPECT_EQ(odds({}, {5}).equipment_points, -1) << "nobody has no items";
    player(2).set("championName", "Kayle");
    EXPECT_EQ(odds({2}, {6}, 899.9).phase_points, -1);
    EXPECT_EQ(odds({2}, {6}, 1500).phase_points, 1);
}

TEST_F(FightOddsTest, SayWhatTheyDontKnow) {
    player(0).set("championName", "Newcomer");
    player(0).set("level", 0);
    // Index 10 is past the ten players, and player 1 is an ally named as an enemy. Both become
    // reasons instead of failures, but leave the odds unjudged.
    const FightOdds found = odds({0, 10}, {5, 1});
    EXPECT_FALSE(found.rests_on_guess()) << "when somebody is strong is known of few";
    EXPECT_FALSE(found.is_judged());
    EXPECT_THAT(found.reasons, ElementsAre("ally_level:0", "ally_phase_strength:0:neutral_fallback",
                                           "ally_roster_index:10", "enemy_roster_team:1"));
}

TEST_F(FightOddsTest, CountBuffsOnlyOfWhoKeptThem) {
    happens("BaronKill", 600, 1);
    EXPECT_EQ(odds({1}, {5}, 779.9).buff_points, 2);
    // Baron taken at 600 counts for less than 180 seconds: 779.9 is inside, 780 is not.
    EXPECT_EQ(odds({1}, {5}, 780).buff_points, 0);
    happens("ChampionKill", 650, 5, Json::object({{"VictimName", "P1"}}));
    EXPECT_EQ(odds({1}, {5}, 700).buff_points, 0);
    // Added last though it happened before the Baron kill; a death ten seconds earlier leaves it
    // open whether P2 lived to get the buff.
    happens("ChampionKill", 590, 5, Json::object({{"VictimName", "P2"}}));
    const FightOdds late = odds({2}, {5}, 700);
    EXPECT_EQ(late.buff_points, 0);
    EXPECT_THAT(late.reasons, Contains("buff_life_at_acquisition:2:baron")) << "he may have been dead";
}

TEST_F(FightOddsTest, CountDragons) {
    for (const double time : {300, 600, 900, 1200})
        happens("DragonKill", time, 1, Json::object({{"DragonType", "Fire"}}));
    // Four dragons against one: the lead is three.
    happens("DragonKill", 1000, 6, Json::object({{"DragonType", "Air"}}));
    EXPECT_EQ(odds({1}, {5}, 1300).buff_points, 3) << "a soul, and more than two ahead";
    // P17 is not in the match, so this dragon belongs to no side.
    happens("DragonKill", 1250, 17, Json::object({{"DragonType", "Air"}}));
    EXPECT_THAT(odds({1}, {5}, 1300).reasons, Contains("dragon_stacks_incomplete:neutral_fallback"));
}

}
}
