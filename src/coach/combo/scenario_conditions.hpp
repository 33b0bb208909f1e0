#pragma once
#include <string_view>
#include <vector>
#include "coach/combo/combo_fight.hpp"

// What may hold in a fight and would change a combo's damage, by the names that apply_scenario_condition takes.
namespace tarnivel::coach {

std::vector<std::string_view> general_conditions(const ComboFight& fight);  // may all hold together
std::vector<std::string_view> champion_conditions(const ComboFight& fight);

}
