/*
 * Checks conditions about the player's surroundings: who is near, where she stands, how healthy
 * her opponent is and when the dead return. They are answered from the minimap receipt, tracked
 * estimates and the match snapshot, and turn unknown when these are too old or incomplete. The
 * life history is shared by the calls within a test, so an earlier question can prepare a later
 * one.
 */
#include "coach/reminders/conditions/situation.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/conditions/opponent_vitals.hpp"
#include "coach/reminders/conditions/state_conditions.hpp"
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

// The minimap as it is seen at this moment: Ahri, and Zed a thousand units from her
struct Situation : testing::Test {
    WatchedMatch match;
    LifeHistory history;

    Situation() {
        // The receipt must exist before anybody is seen, as sightings are added to its list. The
        // health estimate names no champion, so its owner has to be worked out.
        match.receipt = parsed(R"({"observedAtMs": 999000, "availability": {"usable": true}, "minimap_positions": [],
            "hero_health_estimates": [{"team": "enemy", "confidence": 0.65, "hp_ratio": 0.25}]})");
        see("ally", "Ahri", 11000);
        see("enemy", "Zed", 12000);
    }
    // Everybody stands at the same height of 12000, so distances are plain differences of the
    // given values.
    void see(std::string_view team, std::string_view champion, double at) {
        match.receipt.member("minimap_positions")
            .push(Json::object({{"team", team},
                                {"champion", champion},
                                {"confidence", 0.9},
                                {"game_coord", Json::object({{"x", at}, {"y", 12000}})}}));
    }
    Truth truth(std::string_view condition) {
        return match.ask([&](const ConditionContext& context) {
            return state_asked_for(parsed(condition), context, history).truth;
        });
    }
    OpponentVitals vitals() { return match.ask(opponent_vitals_evidence); }
};

TEST_F(Situation, TellsWhoIsNear) {
    const char *enemies = R"({"kind":"nearby_count","metric":"visible_enemies","compare":"gte","value":1})",
               *crowd = R"({"kind":"nearby_count","metric":"allies","compare":"gte","value":2})";
    EXPECT_EQ(truth(enemies), Truth::yes);
    EXPECT_EQ(truth(crowd), Truth::unknown) << "the minimap doesn't show where the others are";
    EXPECT_EQ(truth(R"({"kind":"near_enemy_structure","team":"enemy","position":"self"})"), Truth::yes);
    EXPECT_EQ(truth(R"({"kind":"base_area","team":"my","position":"self"})"), Truth::no);
    // The enemy is still in the receipt, but the receipt is now too old to prove that he is near.
    match.receipt.set("observedAtMs", 998'499);
    EXPECT_EQ(truth(enemies), Truth::unknown);
}

TEST_F(Situation, CountsWhoWasSeenAMomentAgo) {
    const char* crowd = R"({"kind":"nearby_count","metric":"allies","compare":"gte","value":2})";
    auto track = [](const char* champion, const char* relation, double x, double radius) {
        return TrackedChampionEstimate{
            .champion_key = champion, .team = "ORDER", .relation = relation, .at = {x, 12000}, .radius = radius};
    };
    // The player counts herself, so Lulu makes two. At the edge of her radius she is at most 1000
    // + 250 units away.
    match.tracks = {track("ahri", "self", 11000, 0), track("lulu", "ally", 12000, 250)};
    EXPECT_EQ(truth(crowd), Truth::yes);
    // Lulu's distance is now anywhere from 1750 to 2250, so neither yes nor no can be given.
    match.tracks.back().at.x = 13'000;
    EXPECT_EQ(truth(crowd), Truth::unknown) << "Lulu may be further away";
}

TEST_F(Situation, KnowsTheOpponentsHealthOnlyWhenItCanBeHis) {
    EXPECT_EQ(vitals().health_percent, 25);
    see("enemy", "Leona", 13'500);
    EXPECT_EQ(vitals().health_percent, std::nullopt) << "it could be Leona's";
    // The opponent can still be judged; it is just his health that isn't known.
    EXPECT_TRUE(vitals().is_usable);
    // Index 2 is Leona, after Ahri and Zed. One unit more takes her out of the range in which the
    // bar could be hers.
    match.receipt.member("minimap_positions").item(2).member("game_coord").set("x", 13'501);
    EXPECT_EQ(vitals().health_percent, 25);
    match.player(7).set("isDead", true);
    EXPECT_FALSE(vitals().is_usable);
}

TEST_F(Situation, ReckonsWhenTheDeadReturn) {
    const char* ahead =
        R"({"kind":"alive_diff","team":"my","position":"self","compare":"gte","value":1,"withinSeconds":10})";
    match.evidence = parsed(R"({"lcuRuntime": {"gameVersion": "16.21.1", "activeQueue": {"id": 420}}})");
    // The answer doesn't matter here. The call lets the history see Zed alive before he dies.
    truth(ahead);
    match.player(7) = [&] {
        Json zed = match.player(7);
        zed.set("isDead", true);
        // Without the timer his return has to be worked out from the kill event and his level.
        zed.erase("respawnTimer");
        return zed;
    }();
    match.happens(R"({"EventName": "ChampionKill", "EventTime": 601, "VictimName": "P7"})");
    // Killed at 601 and dead for 25 seconds, he returns at 626. At 602 that is 24 seconds away,
    // beyond the 10 asked for, but at 616 it is exactly 10 and he counts as back.
    match.game_time = 602;
    EXPECT_EQ(truth(ahead), Truth::yes) << "25 seconds at level 8";
    match.game_time = 616;
    EXPECT_EQ(truth(ahead), Truth::no);
    // Without the game version and the queue the respawn time can't be reckoned.
    match.evidence = Json();
    EXPECT_EQ(truth(ahead), Truth::unknown);
}

}
}
