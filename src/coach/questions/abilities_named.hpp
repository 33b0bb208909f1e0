#pragma once
#include "coach/questions/said.hpp"

// Of which ability a question speaks
namespace tarnivel::coach {

// "Q" … "R", by its key; empty for none
std::string_view ability_named(const QuestionWords& said);

// By what it does, "is Lux's root up?": "root"; empty for none
std::string_view effect_named(const QuestionWords& said);

// Which ability of this enemy he speaks of, and not of his own: "slot" in the plan, with what he calls it, "barrels";
// or its "effect"
void add_ability_of(Json& plan, const Said& said, const Json& enemy);

}
