#pragma once
#include <cstddef>
#include <span>
#include <vector>
#include "base/core/json.hpp"

// The fights of a match in which several fell near each other, one soon after the other.
namespace tarnivel::commands {

struct Teamfight {
    std::vector<std::size_t> kills;  // their places among the events, in order of time
    double start = 0, end = 0;       // when the first and the last one fell
    int allies_fallen = 0, enemies_fallen = 0;
};

// In order of time
std::vector<Teamfight> find_teamfights(std::span<const Json> key_events);

// Whether so many fell around a moment of the match that it was one of a fight
bool is_in_teamfight(std::span<const Json> key_events, const Json& event, double time);

}
