#pragma once
#include <optional>
#include "coach/reminders/conditions/condition_context.hpp"

namespace tarnivel::coach {

// The health of the player's lane opponent, from the one health bar that can only be his: both stand close to each
// other, and no other enemy is near.
struct OpponentVitals {
    bool is_usable = false;  // false when the minimap and the bars can't be trusted at all
    std::optional<double> health_percent;
    double distance = 0;
};
OpponentVitals opponent_vitals_evidence(const ConditionContext& context);

}
