/*
 * When the game reports no kills, they can be worked out from how the scores change between two
 * ticks. Each call of kills() is one such tick: it updates the memory and returns all events held
 * so far, so the order of calls is the course of the match. The first tick only gives something to
 * compare with. The tests check who is paired with whom, and when the collected events have to go.
 */
#include "coach/facts/synthetic_kills.hpp"
#include <gmock/gmock.h>
#include "base/core/text.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Scores are "kills/deaths/assists" of the player, his ally and his enemy.
class SyntheticKillsTest : public testing::Test {
protected:
    // The three scores belong to Me, Ally and Foe in this order, and each needs all three numbers.
    static Json snapshot(double time, std::array<std::string_view, 3> scores, const char* events = "[]") {
        constexpr const char *names[] = {"Me", "Ally", "Foe"}, *teams[] = {"ORDER", "ORDER", "CHAOS"};
        Json players = Json::array();
        for (std::size_t i = 0; i < scores.size(); ++i) {
            const auto counts = split(scores[i], '/');
            players.push(Json::object({{"summonerName", names[i]},
                                       {"team", teams[i]},
                                       {"scores", Json::object({{"kills", *parse_i64(counts[0])},
                                                                {"deaths", *parse_i64(counts[1])},
                                                                {"assists", *parse_i64(counts[2])}})}}));
        }
        return Json::object({{"activePlayer", Json::object({{"summonerName", "Me"}})},
                             {"gameData", Json::object({{"gameTime", time}})},
                             {"allPlayers", std::move(players)},
                             {"events", Json::object({{"Events", parsed(events)}})}});
    }

    // "Killer+Assister>Victim"
    std::vector<std::string> kills(const Json& snapshot) {
        std::vector<std::string> told;
        update_synthetic_kills(memory_, live_match(snapshot));
        // These are the events of the whole match until now, not just the new ones. Of those who
        // assisted, only the first is named.
        for (const Json& event : memory_.events)
            told.push_back(fmt::format("{}{}{}>{}", *event["KillerName"].as_text(),
                                       event["Assisters"].empty() ? "" : "+",
                                       event["Assisters"][0].as_text().value_or(""), *event["VictimName"].as_text()));
        return told;
    }

    SyntheticKills memory_;
};

TEST_F(SyntheticKillsTest, FollowFromTheScoreboardAndStay) {
    EXPECT_THAT(kills(snapshot(600, {"1/2/0", "0/0/0", "4/1/0"})), IsEmpty()) << "nothing to compare with";
    EXPECT_THAT(kills(snapshot(600.25, {"1/3/0", "0/0/0", "5/1/0"})), ElementsAre("Foe>Me"));
    // The ID is the negative of the time in milliseconds times 100 plus a running number: 600.25 s
    // gives -60'025'001.
    EXPECT_EQ(memory_.events[0]["EventID"], Json(-(600'250 * 100 + 1)));
    EXPECT_THAT(kills(snapshot(601, {"1/3/0", "0/0/0", "5/1/0"})), ElementsAre("Foe>Me")) << "a tick later";
    // The foe dies twice in one tick. My one kill takes the first death; the ally's kill takes the
    // second, with my new assist added to it.
    EXPECT_THAT(kills(snapshot(602, {"2/3/1", "1/0/0", "5/3/0"})), ElementsAre("Foe>Me", "Me>Foe", "Ally+Me>Foe"));
    EXPECT_THAT(kills(snapshot(603, {"2/3/1", "1/1/0", "6/3/0"})), ElementsAre("Foe>Me", "Me>Foe", "Ally+Me>Foe"))
        << "an ally's death";
}

TEST_F(SyntheticKillsTest, AreNotNeededWhenTheGameTellsItsOwn) {
    kills(snapshot(600, {"0/0/0", "0/0/0", "0/0/0"}));
    EXPECT_THAT(kills(snapshot(601, {"0/1/0", "0/0/0", "1/0/0"})), ElementsAre("Foe>Me"));
    // Any kill told by the game is enough, even one from 500 that matches none of those worked
    // out: all of them are dropped.
    EXPECT_THAT(kills(snapshot(602, {"0/1/0", "0/0/0", "1/0/0"}, R"([{"EventName":"ChampionKill","EventTime":500}])")),
                IsEmpty());
    EXPECT_TRUE(memory_.events.empty());
}

TEST_F(SyntheticKillsTest, EndWithTheMatch) {
    kills(snapshot(600, {"0/0/0", "0/0/0", "0/0/0"}));
    kills(snapshot(601, {"0/1/0", "0/0/0", "1/0/0"}));
    // Five seconds back keep the events, but a fall to 20 is a new match.
    EXPECT_THAT(kills(snapshot(596, {"0/1/0", "0/0/0", "1/0/0"})), ElementsAre("Foe>Me")) << "the clock was corrected";
    EXPECT_THAT(kills(snapshot(20, {"0/0/0", "0/0/0", "0/0/0"})), IsEmpty());
}

}
}
