/*
 * Sorts a rule by what it sends the player to take. An official rule with a jungle call to go for
 * an objective is a monster at once; for the others the errand decides first.
 */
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

}

Goal goal_of_rule(const Json& rule) {
    if (takes_monster_with_jungler(rule)) return Goal::monster;
    const Errand errand = errand_of_official_rule(rule);
    // Only the take errand needs a look at the conditions; end gives nexus, and any other gives
    // none.
    if (errand != Errand::take) return errand == Errand::end ? Goal::nexus : Goal::none;
    return has_condition(rule, {ConditionKind::objective_state, ConditionKind::resource_call}) ? Goal::monster
                                                                                               : Goal::building;
}

}
