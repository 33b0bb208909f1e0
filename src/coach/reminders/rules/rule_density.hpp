#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

// How much the player wants to hear: "quiet", "standard" or "detailed". A rule can belong to the denser ones only, and
// can come less often in the others.
namespace tarnivel::coach {

// Fails with "invalid_reminder", or for an urgent official rule with a text in JSON that names the field.
Result<> check_rule_density(const Json& rule);
bool is_official_urgent_rule(const Json& rule);  // a call of the jungler that can't wait
bool rule_tier_allowed(const Json& rule, std::string_view density);

// Leaves the rules that hold at this density, with its cooldowns.
void apply_density_cooldowns(Json& rules, std::string_view density, std::uint64_t epoch);

}
