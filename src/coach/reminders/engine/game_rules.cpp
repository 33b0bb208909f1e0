#include "coach/reminders/engine/game_rules.hpp"
#include <algorithm>
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json load_game_reminder_rules(const bridge::ServiceContext&) { return missing<"reminders: rules in force", Json>(); }

bool rule_applies_to_role(const Json& rule, std::string_view role) {
    const Json& roles = rule["roles"];
    return !roles.is_array() ||
           std::ranges::any_of(roles.items(), [&](const Json& each) { return each.as_text() == role; });
}

}
