#pragma once
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

struct StrengthAnswer {
    std::string voice_line, caption;
    Json evidence;
};
// Whether the player can beat the enemy that the plan names, by the match's facts and the duel's context
StrengthAnswer assess_strength(const Json& facts, const Json& plan, const Json& duel, std::string_view locale);

}
