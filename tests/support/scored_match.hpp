/*
 * Makes a match whose numbers come from the player's number by multiplying and taking remainders,
 * so they look mixed but are the same in each run, and a test can work them out by hand.
 */
#pragma once
#include "base/core/json.hpp"

namespace tarnivel {

// A ranked match of half an hour: ten players who did different things for no reason; the first five win.
inline Json scored_match() {
    constexpr std::string_view positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
    Json match = Json::object({{"gameId", 7}, {"queueId", 420}, {"gameDuration", 1800}});
    // Player 7, for example, is in team 200 and loses, plays JUNGLE as (7 - 1) % 5 is 1, and has
    // 49 % 11 = 5 kills and 35 % 7 = 0 deaths. The kills differ for all ten; deaths repeat, as
    // players 1 and 8 both have 5.
    for (int n = 1; n <= 10; ++n)
        match.member("participants")
            .push(Json::object({
                {"participantId", n},
                {"championId", n},
                {"teamId", n <= 5 ? 100 : 200},
                {"win", n <= 5},
                {"teamPosition", positions[(n - 1) % 5]},
                {"kills", 7 * n % 11},
                {"deaths", 5 * n % 7},
                {"assists", 3 * n % 13},
                {"goldEarned", 9000 + 500 * (5 * n % 11)},
                {"totalDamageDealtToChampions", 8000 + 1000 * (3 * n % 17)},
                {"totalDamageTaken", 15000 + 1000 * (4 * n % 11)},
                {"totalMinionsKilled", 20 * (3 * n % 10)},
                {"visionScore", 10 + 5 * (n % 5)},
                {"timeCCingOthers", 5 + 5 * (n % 4)},
                {"turretTakedowns", n % 4},
                {"dragonTakedowns", n % 3},
                {"champLevel", 13 + n % 5},
            }));
    return match;
}

}
