/*
 * Tells from a fixed list which champions can affect a fight far away, and whether they arrive
 * there themselves.
 */
#include "base/game/champion_reach.hpp"
#include <algorithm>
#include <utility>

namespace tarnivel {

std::optional<ChampionReach> champion_reach(std::string_view champion_key) {
    using enum ChampionReach;
    // Keys are compared exactly, so they must be in lower case without blanks or marks: "Twisted
    // Fate" finds nothing. A champion outside the list gives no value, which differs from
    // global_effect.
    constexpr std::pair<std::string_view, ChampionReach> champions[] = {
        {"pantheon", arrives},     {"taliyah", arrives},       {"twistedfate", arrives},
        {"shen", arrives},         {"galio", arrives},         {"nocturne", arrives},
        {"ryze", arrives},         {"kled", arrives},          {"karthus", global_effect},
        {"soraka", global_effect}, {"kalista", global_effect}, {"aurelionsol", global_effect}};
    const auto found = std::ranges::find(champions, champion_key, &std::pair<std::string_view, ChampionReach>::first);
    return found == std::end(champions) ? std::nullopt : std::optional(found->second);
}

}
