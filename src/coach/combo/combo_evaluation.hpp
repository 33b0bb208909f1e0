#pragma once
#include <optional>
#include "coach/combo/combo_combat.hpp"
#include "coach/combo/combo_fight.hpp"
#include "coach/combo/scenario.hpp"

namespace tarnivel::coach {

// Plays a combo against a target whose health it follows. What it dealt stands in target->dealt of the result. Nothing
// when our data doesn't suffice for an answer.
std::optional<ComboCombat> evaluate_combo(const ComboFight& fight, const ComboScenario& scenario);

// The damage of a scenario from another health, for kill lines
DamageAtHealth combo_damage(const ComboFight& fight, ComboScenario scenario);

}
