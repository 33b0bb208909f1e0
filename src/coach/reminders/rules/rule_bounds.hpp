#pragma once
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Whether the numbers in the conditions of new rules lie within their bounds, and the player would notice each rule.
// What was stored before may stay as it is. Fails with "invalid_reminders" or "invalid_reminder", or with a text in
// JSON that names the rule, the condition, the field and its bounds.
Result<> check_reminder_numeric_bounds(const Json& rules, const Json& stored_rules);

}
