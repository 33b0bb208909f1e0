#pragma once
#include <string>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What the conditions of a rule tell of its moment, in a form that can be compared. Make it once for each rule.
struct RuleTriggers {
    bool opens = false;                 // at the beginning of the match
    std::vector<double> times, levels;  // seconds
    std::vector<std::string> objectives, events, items;
    std::vector<Json> roster;  // conditions about who plays, where they must hold

    RuleTriggers(const Json& rule);
};

// Whether nothing in the conditions of two rules rules out that both fire at the same moment
bool triggers_compatible(const RuleTriggers& a, const RuleTriggers& b);

}
