#pragma once
#include <span>
#include <string>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Whether nothing in the conditions of two rules rules out that both fire at the same moment
bool triggers_compatible(const Json& a, const Json& b);

// One fact that a condition tells of its moment, so that it can be compared
struct TriggerSignature {
    enum class Kind { opening_once, at_time, objective_spawn, event, item, level };
    Kind kind;
    double number = 0;  // of a time or level
    std::string text;   // of the others

    bool operator==(const TriggerSignature&) const = default;
};
std::vector<TriggerSignature> trigger_signatures(const Json& rule);

// The conditions that must all hold; empty when they are joined in another way.
std::span<const Json> conjunctive_conditions(const Json& rule);

}
