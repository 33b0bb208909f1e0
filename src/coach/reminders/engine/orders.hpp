#pragma once
#include <cstdint>
#include <string>
#include "base/core/json.hpp"

// Where several things are free at once, the player is sent to one of them.
namespace tarnivel::coach {

// What a reminder of the program's own sends him to take; a later one is worth more.
enum class Goal : std::uint8_t { none, building, monster, nexus };
Goal goal_of_rule(const Json& rule);

struct GivenOrder {
    Goal goal = Goal::none;
    std::string rule_id;
    std::uint64_t fired_ms = 0;
};

}
