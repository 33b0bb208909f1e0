#pragma once
#include <optional>
#include <string>
#include "coach/reminders/texts/match_details.hpp"

namespace tarnivel::coach {

// What the coach says when the rule fires. Nothing when a placeholder can't be filled: silence beats half a sentence.
// The values are those of rule_value_sources().
std::optional<std::string> render_custom_rule_text(const Json& rule, const RuleMatchDetails& details,
                                                   const Json& values, bool is_english);

}
