#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// For whom a reminder is meant, and what it is about.
namespace tarnivel::coach {

// The champions and roles that a rule names; it holds for all others where it names none.
struct RuleScope {
    std::optional<std::string> own_champion, lane_opponent;
    std::optional<std::vector<std::string>> roles;

    RuleScope(const Json& rule);
};
// Whether there can be a match in which both rules hold
bool same_match_scope(const RuleScope& a, const RuleScope& b);

std::optional<std::string_view> rule_topic(const Json& rule);
Json sorted_rule_roles(const Json& rule);  // null when it names none

}
