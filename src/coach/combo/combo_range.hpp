#pragma once
#include <optional>
#include "coach/combo/combo_combat.hpp"
#include "coach/combo/combo_fight.hpp"

namespace tarnivel::coach {

// What a combo deals to a target of whose health only the maximum is known: what is sure, and the most there can be.
struct ComboRange {
    ComboCombat combat;
    std::optional<Penetration> armor, magic;  // where damage of that kind can come up
    Json steps;  // [{source, delivery, groupedStages, physicalRange, magicRange, trueRange, …}] by action, lowest first
    DamageParts low, high;  // after resistances
};
// Nothing when our data doesn't suffice for an answer.
std::optional<ComboRange> combo_range(const ComboFight& fight);

}
