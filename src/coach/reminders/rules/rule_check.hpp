#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Whether a set of reminders is well formed: all of it or none. Fails with the code of the first fault, such as
// "invalid_reminder" or "invalid_condition".
Result<> validate_reminder_rules(const Json& rules);

bool has_words(const Json& rule);       // that are heard or read
bool can_be_noticed(const Json& rule);  // heard, read or seen
bool is_rule_id(std::string_view id);

// Of the packs that teach a role
inline bool is_teaching_pack_rule_id(std::string_view id) {
    return id.starts_with("mid-teach-") || id.starts_with("jungle-teach-");
}

}
