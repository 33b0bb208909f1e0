#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Rules that were installed with a pack. Several packs can say the same at the same moment; what is asked of single
// rules to find that out stands here.
namespace tarnivel::coach {

// Without branches, and no branch itself
bool is_plain_pack_rule(const Json& rule);

// Which of the program's own reminders already speak at this rule's only condition: "returns", "opponents", "opening"
// or "resources"
std::optional<std::string_view> builtin_family_of_rule(const Json& rule);

// Equal for rules with the same conditions, joined in the same way, after the same delay: the key of the player's
// choice between rules.
std::string rule_condition_signature(const Json& rule);

const Json& only_condition(const Json& rule);  // null unless it is exactly one, of a named kind

// Keys of the moment at which a rule with one condition fires. Rules are filed under theirs, and looked up under the
// wider ones, which reach the neighbouring times.
enum class MomentReach { own, neighbours };
std::vector<std::string> rule_moment_keys(const Json& rule, MomentReach reach);

// Whether two single conditions describe the same moment
bool conditions_same_moment(const Json& a, const Json& b);

}
