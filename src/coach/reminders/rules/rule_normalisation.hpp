#pragma once
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Brings rules from any source into the form that is stored, and checks them: all of them or none. Fails with the code
// of the first fault.
Result<Json> normalize_reminder_rules(Json rules);

// What stands for each position under `my` and `enemy`: one weight each, rounded, in a fixed order. Fails with
// "invalid_terms".
Result<> normalize_team_weights(Json& difference);

}
