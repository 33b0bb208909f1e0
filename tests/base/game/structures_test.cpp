/*
 * Checks that structure names in two notations give the same three facts, team, lane and tier, and
 * that names which fit neither give nothing.
 */
#include "base/game/structures.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

TEST(Structures, AreNamedInTwoWays) {
    struct Case {
        const char* name;
        bool inhibitor;
        std::optional<Structure> expected;
    };
    // The lane is L2, L1, L0 in one notation and L, C, R in the other. The tier's number can't be
    // read without the lane: 01 is a nexus turret in C but a base turret in R, and 03 is outer in
    // L where C has 05.
    const Case cases[] = {
        {"Turret_TOrder_L2_P3_12345", false, Structure{"ORDER", "TOP", "outer"}},
        {"Turret_TChaos_L1_P4_1", false, Structure{"CHAOS", "MID", "nexus"}},
        {"Turret_TChaos_L0_P4_1", false, std::nullopt},
        {"Inhib_TOrder_L0_P1_1", true, Structure{"ORDER", "BOT", "inhib"}},
        {"Turret_T1_L_03_A", false, Structure{"ORDER", "TOP", "outer"}},
        {"Turret_T2_C_05_A", false, Structure{"CHAOS", "MID", "outer"}},
        {"Turret_T2_C_01_A", false, Structure{"CHAOS", "MID", "nexus"}},
        {"Turret_T200_R_01_A", false, Structure{"CHAOS", "BOT", "base"}},
        {"Barracks_T2_R1", true, Structure{"CHAOS", "BOT", "inhib"}},
        {"Turret_T3_L_03_A", false, std::nullopt},
        {"Turret_T1", false, std::nullopt},
        {"", true, std::nullopt},
    };
    for (const Case& c : cases) EXPECT_EQ(parse_structure_name(c.name, c.inhibitor), c.expected) << c.name;
}

}
}
