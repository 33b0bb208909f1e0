/*
 * Looks up the enemy mid laner among the players, then his icon on the minimap, and checks that a
 * place is given only if both steps find exactly one and he is surely alive.
 */
#include "coach/facts/lane_player_position.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {

TEST(LanePlayerPosition, IsKnownOnlyOfOneLivingPlayerWhoIsSeen) {
    const std::string icon = R"({"team":"enemy","champion":"Zed","confidence":0.99,"gameCoord":{"x":5000,"y":6000}})";
    struct Case {
        const char* name;
        const char* players;
        std::string icons;
        bool is_known;
    };
    const char* zed = R"([{"team":"CHAOS","position":"MIDDLE","championName":"Zed","isDead":false}])";
    // In "perhaps dead" isDead is false, but "observed" says that this value was not really seen,
    // so it proves nothing.
    const Case cases[] = {
        {"seen", zed, "[" + icon + "]", true},
        {"not seen", zed, "[]", false},
        {"seen twice", zed, "[" + icon + "," + icon + "]", false},
        {"dead", R"([{"team":"CHAOS","position":"MIDDLE","championName":"Zed","isDead":true}])", "[" + icon + "]",
         false},
        {"perhaps dead",
         R"([{"team":"CHAOS","position":"MIDDLE","championName":"Zed","isDead":false,"observed":{"isDead":false}}])",
         "[" + icon + "]", false},
        {"two of a lane",
         R"([{"team":"CHAOS","position":"MIDDLE","championName":"Zed","isDead":false},
             {"team":"CHAOS","position":"MIDDLE","championName":"Lux","isDead":false}])",
         "[" + icon + "]", false},
    };
    for (const Case& c : cases) {
        const auto point =
            lane_player_map_position(parsed(c.players), parsed(c.icons), "ORDER", "MID", LaneSide::other, {});
        EXPECT_EQ(point.has_value(), c.is_known) << c.name;
        // None of the cases has an ORDER player, so the own side's laner has no place even when an
        // enemy icon is there.
        EXPECT_FALSE(lane_player_map_position(parsed(c.players), parsed(c.icons), "ORDER", "MID", LaneSide::own, {}));
    }
}

}
