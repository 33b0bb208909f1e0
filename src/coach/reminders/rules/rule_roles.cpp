/*
 * Tells whom a rule or an objective call is for. A rule without a roles array fits everyone; one
 * with an empty array fits nobody.
 */
#include "coach/reminders/rules/rule_roles.hpp"
#include <algorithm>

namespace tarnivel::coach {

bool rule_applies_to_role(const Json& rule, std::string_view role) {
    const Json& roles = rule["roles"];
    return !roles.is_array() ||
           std::ranges::any_of(roles.items(), [&](const Json& each) { return each.as_text() == role; });
}

bool objective_call_applies(std::string_view role, std::string_view objective) {
    return role != "ADC" || (objective != "voidgrubs" && objective != "baron");
}

}
