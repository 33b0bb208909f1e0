/*
 * Checks the numbers and flags that each kind of jungle condition must carry, with one test for
 * each group of kinds that need the same fields. A kind that no test names is refused.
 */
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_checks.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

bool is_valid_teaching_reach(const Json& condition) {
    const Json* reach = condition.find("teachingReachSeconds");
    // The reach may be left out. With one, the condition must have its widest form: my side, any
    // lane, and the player nearby.
    return !reach || (whole_within(*reach, 5, 90) && condition["side"].as_text() == "my" &&
                      condition["lane"].as_text() == "any" && condition["selfNearby"].as_bool() == true);
}

}

bool is_ally_jungler_relation(std::string_view area) {
    return area == "my_side" || area == "other_side" || area == "ally_jungler_side" || area == "away_from_ally_jungler";
}

// Fields with a choice are looked at for all kinds alike.
bool check_jungle_condition(const Json& c) {
    const ConditionKind kind = condition_kind(c);
    if (kind == ConditionKind::self_travel || kind == ConditionKind::enemy_jungler_unseen)
        return whole_in_bounds(c, "seconds");
    if (kind == ConditionKind::self_vitals || kind == ConditionKind::ally_lane_state)
        return number_in_bounds(c, "value");
    // `selfNearby` must be given but may be false here; just a condition with
    // `teachingReachSeconds` needs it to be true.
    if (kind == ConditionKind::lane_over_river)
        return whole_in_bounds(c, "holdSeconds") && c["selfNearby"].as_bool() && is_valid_teaching_reach(c);
    if (kind == ConditionKind::objective_reach) return whole_in_bounds(c, "seconds") && whole_in_bounds(c, "count");
    if (kind == ConditionKind::enemy_jungler_seen) return whole_in_bounds(c, "withinSeconds");
    if (kind == ConditionKind::enemy_jungler_reach)
        return whole_in_bounds(c, "seconds") && whole_in_bounds(c, "maxAge");
    // These kinds have no numbers to check here.
    return one_of(kind,
                  {ConditionKind::jungle_call, ConditionKind::resource_call, ConditionKind::self_arrive_before_spawn});
}

}
