/*
 * Guesses a player's walking speed from his boots: a barefoot base plus a bonus looked up by item
 * id. Items missing from the table add 0, and a player without a list of items is taken as
 * barefoot.
 */
#include "base/game/roster_details.hpp"
#include <algorithm>
#include <utility>

namespace tarnivel {

namespace {

// What boots add, by their id
constexpr std::pair<std::uint64_t, double> boots[] = {
    {1001, 25}, {2422, 25}, {3005, 45}, {3006, 45}, {3008, 45}, {3009, 55}, {3010, 40},
    {3013, 45}, {3020, 45}, {3047, 45}, {3111, 45}, {3117, 45}, {3158, 45}, {3168, 45},
    {3170, 65}, {3171, 45}, {3172, 45}, {3173, 45}, {3174, 45}, {3175, 45}, {3176, 55}};

double speed_of(const LiveItem& item) {
    const auto* found = std::ranges::find(boots, item.id, &std::pair<std::uint64_t, double>::first);
    return found == std::end(boots) ? 0 : found->second;
}

}

double assumed_move_speed(const LivePlayer& player) {
    constexpr double barefoot = 345;
    // The largest bonus counts, not the sum: 3006 and 3009 together give 345 + 55 = 400.
    double fastest = 0;
    if (player.items)
        for (const LiveItem& item : *player.items) fastest = std::max(fastest, speed_of(item));
    return barefoot + fastest;
}

}
