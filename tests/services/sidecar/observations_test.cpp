/*
 * Checks which bars give a health ratio: the confidence must be a number from 0.65 up, the ratio
 * one from 0 to 1, and the order is kept.
 */
#include "services/sidecar/observations.hpp"
#include <gmock/gmock.h>

namespace tarnivel::sidecar {
namespace {

TEST(Observations, OnlySureReadingsOfHealthCount) {
    const Json bars = parse_json(R"([{"confidence": 0.65, "hp_ratio": 1}, {"confidence": 0.64, "hp_ratio": 0.1},
        {"confidence": "0.9", "hp_ratio": 0.2}, {"confidence": 1, "hp_ratio": -0.0}, {"confidence": 1, "hp_ratio": 1.0000001},
        {"confidence": 1, "hp_ratio": -0.1}, {"confidence": 1}, {"confidence": 2.5, "hp_ratio": 0.5}, 7])")
                          .value();
    EXPECT_THAT(confident_hp_ratios(bars.items()), testing::ElementsAre(1, 0, 0.5));
}

}
}
