/*
 * Checks the estimate of how long a dead player is away, by level and game time. The function
 * answers only for versions, queues and levels where its figures hold, and otherwise returns no
 * value.
 */
#include "base/game/respawn.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

TEST(Respawn, TakesLongerWithLevelAndTime) {
    struct Case {
        Death death;
        double expected;
    };
    // Time counts in jumps, not smoothly: at level 18 the single second from 3270 to 3271 adds
    // 0.3675 seconds.
    const Case cases[] = {{{1, 900}, 10},         {{6, 901}, 16.068},    {{18, 2400}, 62.34375},
                          {{18, 3000}, 71.53125}, {{18, 3270}, 78.3825}, {{18, 3271}, 78.75}};
    // No case expects 0, so a missing answer fails here too.
    for (const Case& c : cases)
        EXPECT_NEAR(respawn_formula_seconds(c.death, "16.21.123.4567", 420).value_or(0), c.expected, 1e-9)
            << c.death.level << " at " << c.death.game_time;
}

TEST(Respawn, IsToldOnlyWhereTheFiguresHold) {
    struct Case {
        const char* version;
        std::uint64_t queue, level;
        double time;
        bool known;
    };
    // The first two parts of the version decide: 14.16 and 16.21 are accepted, 14.15 and 16.22
    // aren't. A version without a readable second part is unknown.
    const Case cases[] = {
        {"14.16.1", 420, 1, 0, true},   {"14.15.1", 420, 1, 0, false}, {"16.22.1", 420, 1, 0, false},
        {"16", 420, 1, 0, false},       {"16.x", 420, 1, 0, false},    {"16.21.9", 450, 1, 0, false},
        {"16.21.9", 420, 19, 0, false}, {"16.21.9", 420, 0, 0, false}, {"16.21.9", 420, 1, -1, false}};
    for (const Case& c : cases)
        EXPECT_EQ(respawn_formula_seconds({c.level, c.time}, c.version, c.queue).has_value(), c.known)
            << c.version << " " << c.queue << " " << c.level;
}

}
}
