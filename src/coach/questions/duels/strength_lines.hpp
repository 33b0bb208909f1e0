#pragma once
#include "coach/questions/duels/strength_factors.hpp"

namespace tarnivel::coach {

struct SpokenAndShown {
    std::string voice_line, caption;
};
// The verdict with its best reason and one thing to do. What is spoken is cut to what can be listened to.
SpokenAndShown strength_lines(std::string_view verdict, const std::vector<StrengthFactor>& factors, int total,
                              const DuelSides& sides, const Json& plan, std::string_view locale);

}
