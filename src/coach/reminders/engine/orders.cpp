#include "coach/reminders/engine/orders.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/packs/official_packs.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

bool takes_monster_with_jungler(const Json& rule) {
    return is_official_rule(rule) && std::ranges::any_of(rule["conditions"].items(), [](const Json& condition) {
               return condition_kind(condition) == ConditionKind::jungle_call &&
                      text_of(condition["call"]) == "objective_go";
           });
}

// It asks for a base that has lost its turrets.
bool needs_open_base(const Json& rule) {
    return std::ranges::any_of(rule["conditions"].items(), [](const Json& condition) {
        return condition_kind(condition) == ConditionKind::structure_state && text_of(condition["compare"]) == "gte";
    });
}

}

Goal goal_of_rule(const Json& rule) {
    if (takes_monster_with_jungler(rule)) return Goal::monster;
    if (errand_of_official_rule(rule) != Errand::take) return Goal::none;
    if (needs_open_base(rule)) return Goal::nexus;
    return has_condition(rule, {ConditionKind::objective_state, ConditionKind::resource_call}) ? Goal::monster
                                                                                               : Goal::building;
}

}
