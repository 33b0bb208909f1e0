#pragma once
#include <string_view>
#include "base/core/json.hpp"

// What is for whom.
namespace tarnivel::coach {

// A rule holds for every role unless it names some.
bool rule_applies_to_role(const Json& rule, std::string_view role);

// Whether the program's own call about a great monster is for this role
bool objective_call_applies(std::string_view role, std::string_view objective);

}
