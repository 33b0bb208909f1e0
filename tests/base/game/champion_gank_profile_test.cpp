/*
 * Reads a small made-up pack of gank statistics and checks which figures come out of it for laners
 * and junglers. A figure must pass several checks before it is given as a value, but its number of
 * games is reported even when the value is withheld. The last test asks the program's own built-in
 * data instead.
 */
#include "base/game/champion_gank_profile.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

constexpr const char* pack = R"({"schemaVersion":"champion_gank_profile_runtime_v1","metadata":{"dataVersion":"16.21"},
"laneChampions":{
 "kaisa":{"BOTTOM":{"diamond_plus":{"vulnerability":{"value":1.25,"interval95":[1.1,1.4],"sampleGames":100}},
                    "platinum_emerald":{"vulnerability":{"value":1.5,"interval95":[1.1,1.4],"sampleGames":900}},
                    "gold_and_below":{"vulnerability":{"value":1.25,"interval95":[1.1,1.4],"sampleGames":99}}}}},
"junglers":{"leesin":{"diamond_plus":{"beforeFourMinutesShare":{"value":0.16,"interval95":[0.15,0.17],"sampleGames":3112},
 "laneShares":{"top":{"value":0.3,"interval95":[0.2,0.4],"sampleGames":500},
               "bot":{"value":0.9,"interval95":[0.8,1.1],"sampleGames":500}}}}}})";

TEST(GankStatistics, GivesOnlyValuesThatAreWellKnown) {
    const GankStatistics statistics(parsed(pack));
    struct Case {
        const char *champion, *role, *rank;
        std::optional<double> value;
        std::int64_t games;
    };
    // All three ranks hold a figure, yet only the first passes: 100 games are enough and 99 are
    // not, though both figures are 1.25. An empty rank reads the platinum_emerald entry. Where no
    // entry is found, the count is 0 rather than 900 or 99.
    const Case cases[] = {
        {"game_character_displayname_Kai'Sa", " adc", "Grandmaster", 1.25, 100},
        {"kaisa", "BOT_LANE", "", {}, 900},  // lies outside of its own interval
        {"kaisa", "bot", "gold and-below", {}, 99},
        {"kaisa", "JUNGLE", "diamond", {}, 0},
        {"卡莎", "bot", "diamond", {}, 0},
    };
    for (const Case& c : cases) {
        const GankProfile found = statistics.laner(c.champion, c.role, c.rank, GankMetric::vulnerability);
        EXPECT_EQ(found.value, c.value) << c.champion << c.role << c.rank;
        EXPECT_EQ(found.sample_games, c.games) << c.champion << c.role << c.rank;
    }
    EXPECT_EQ(statistics.jungler("Lee Sin", "master", "top").value, 0.3);
    EXPECT_EQ(statistics.jungler("Lee Sin", "master", "beforeFourMinutesShare").value, 0.16);
    EXPECT_EQ(statistics.jungler("Lee Sin", "master", "bot").value, std::nullopt);  // more than all
    // laneShares is the object that holds the lanes and no figure itself, so asking for it finds
    // nothing.
    EXPECT_EQ(statistics.jungler("Lee Sin", "master", "laneShares").sample_games, 0);

    // Only the data version differs here, and that alone makes the whole pack unusable.
    Json other = parsed(pack);
    other.member("metadata").set("dataVersion", "16.22");
    EXPECT_EQ(GankStatistics(other).jungler("leesin", "master", "top").sample_games, 0);
}

TEST(GankStatistics, TheProgramKnowsWhatIsUsualInEachPosition) {
    EXPECT_NEAR(gank_status_light_thresholds("mid").value().enemy_often_ganked, 1.125, 0.001);
    EXPECT_FALSE(gank_status_light_thresholds("JUNGLE"));
    EXPECT_EQ(champion_gank_profile_summary("ahri", "mid", "", GankMetric::vulnerability).value, std::nullopt);
}

}
}
