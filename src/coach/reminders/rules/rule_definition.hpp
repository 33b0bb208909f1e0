#pragma once
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What a rule does, without what it is called and whether it is switched on. Two rules with equal definitions are the
// same reminder.
Json rule_definition(const Json& rule);
std::string rule_definition_text(const Json& rule);  // to find it among others
bool same_rule_content(const Json& a, const Json& b);

}
