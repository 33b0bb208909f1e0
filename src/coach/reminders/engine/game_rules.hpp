#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// The reminder rules in force in this match; null when there are none.
Json load_game_reminder_rules(const bridge::ServiceContext& context);

// A rule holds for every role unless it names some.
bool rule_applies_to_role(const Json& rule, std::string_view role);

}
