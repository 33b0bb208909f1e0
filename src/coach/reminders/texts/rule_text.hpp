#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "coach/reminders/texts/match_details.hpp"

namespace tarnivel::coach {

struct RuleTextContext {
    const Json& value_sources;  // {value1: {diff, leadSide}, …}
    const Json& lane_context;
    std::string_view own_team;
    bool is_english = false;
};

// What the coach says when the rule fires. Nothing when a placeholder can't be filled: silence beats half a sentence.
std::optional<std::string> render_custom_rule_text(const Json& rule, const RuleMatchDetails& details,
                                                   const RuleTextContext& context);

}
