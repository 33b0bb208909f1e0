#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// A reminder can have several forms, its branches. Each is a whole rule of its own when the match is watched.
namespace tarnivel::coach {

Result<> check_rule_branches(const Json& rule);

bool role_fits_rule(const Json& rule, std::string_view role);  // a call of the jungler is for the jungler
bool rule_fits_any_role(const Json& rule);

std::vector<Json> expand_rule_branches(const Json& rule);  // a rule without branches gives itself
std::string derived_branch_id(std::string_view parent_id, std::string_view branch_id);
std::vector<Json> expand_session_rule_branches(std::vector<Json> rules);

// What lists show of a rule with branches is its first one.
void hoist_first_branch_fields(Json& rule);

}
