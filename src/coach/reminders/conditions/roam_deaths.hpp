#pragma once
#include <optional>
#include <string>
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/condition_memory.hpp"

namespace tarnivel::coach {

// "An ally died, and an enemy comes for you": of a rule that asks for both, the position of that enemy; else none.
std::optional<std::string_view> roam_beside_death(const Json& rule, const Json& death);

// Whether an ally's death is news to such a rule: once for each time that the enemy comes, also when he is only about
// to. The key is that of the ally in the condition, `died` says whether he did so just now.
struct AllyDeath {
    std::string_view rule_id, key;
    bool is_dead = false, died = false;
};
Truth death_with_roam(ConditionMemory& memory, const AllyDeath& death, std::string_view position,
                      const ConditionContext& context);

}
