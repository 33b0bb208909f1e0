#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// For whom a reminder is meant, and what it is about.
namespace tarnivel::coach {

// Whether there can be a match in which both rules hold: the champions that they name, and the roles
bool same_match_scope(const Json& a, const Json& b);

std::optional<std::string_view> rule_topic(const Json& rule);
Json sorted_rule_roles(const Json& rule);  // null when it names none

}
