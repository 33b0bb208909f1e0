/*
 * Checks how a kill rate is pulled towards 50 when few games stand behind it and which tier
 * follows, for the pairs that belong to the player's role.
 */
#include "coach/lanes/lane_trade.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(LaneTrade, FewGamesSayLittleOfAMatchUp) {
    struct Case {
        const char *role, *pairs, *tier;
        Json rate;
    };
    // The rate becomes 50 + (rate - 50) * n / (n + 200): 60 over 200 games gives 55, over 20 only
    // 50.9, and 40 over 600 gives 42.5. ADC takes the mean of 55 and 50, and 52.5 is still
    // neutral. Pairs of another role, a rate of 101 or no games leave no rate at all.
    const Case cases[] = {
        {"MID", R"([{"role": "MID", "laneKillRate": 60, "sampleCount": 200}])", "favored", 55.0},
        {"MID", R"([{"role": "MID", "laneKillRate": 60, "sampleCount": 20}])", "neutral", 50 + 10 * 20 / 220.0},
        {"MID", R"([{"role": "MID", "laneKillRate": 40, "sampleCount": 600}])", "unfavored", 42.5},
        {"MID", R"([{"role": "TOP", "laneKillRate": 90, "sampleCount": 900}])", "neutral", {}},
        {"ADC", R"([{"role": "ADC", "laneKillRate": 60, "sampleCount": 200},
                    {"role": "SUPPORT", "laneKillRate": 50.0, "sampleCount": 200}])",
         "neutral", 52.5},
        {"TOP",
         R"([{"role": "TOP", "laneKillRate": 101, "sampleCount": 200},
                    {"role": "TOP", "laneKillRate": 60, "sampleCount": 0}])",
         "neutral",
         {}},
    };
    for (const Case& c : cases) {
        const Json prior = Json::object(
            {{"schemaVersion", "lane_matchup_prior_v1"}, {"role", c.role}, {"pairs", parsed(c.pairs)}, {"scope", 7}});
        const Json trade = evaluate_lane_trade(match_role_named(c.role), prior);
        EXPECT_EQ(trade["tier"], c.tier) << c.pairs;
        EXPECT_EQ(trade["adjustedLaneKillRate"], c.rate) << c.pairs;
        EXPECT_EQ(trade["scope"], 7);
        EXPECT_EQ(evaluate_lane_trade(MatchRole::jungle, prior)["pairs"], Json::array()) << "of another role";
    }
}

}
}
