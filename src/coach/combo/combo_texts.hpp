#pragma once
#include <string_view>

// Assumptions that name the version of our data.
namespace tarnivel::coach {

std::string_view formulas_assumption();
std::string_view attack_crits_assumption();
std::string_view garen_crits_assumption();

}
