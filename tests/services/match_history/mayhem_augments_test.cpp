#include "services/match_history/mayhem_augments.hpp"
#include <gtest/gtest.h>

namespace tarnivel::match_history {
namespace {

TEST(MayhemAugments, TheStatisticsComeFirst) {
    const Json statistics = Json::object({{"playerAugment2", 17}});
    const Json participant = Json::object({{"playerAugment2", 99}, {"playerAugment3", 5}});
    EXPECT_EQ(player_augment_slot_value(2, statistics, participant), 17);
    EXPECT_EQ(player_augment_slot_value(3, statistics, participant), 5);
    EXPECT_TRUE(player_augment_slot_value(4, statistics, participant).is_null());
    EXPECT_EQ(player_augment_slot_value(3, Json(8), participant), 5);
}

}
}
