/*
 * Checks the numbers of rules that are about to be saved against the bounds in the condition
 * catalogue. Each rule is paired with the stored one of the same id, and rules with branches are
 * checked branch by branch in the same way. Some conditions that would be refused pass if the
 * stored rule had an equal one, and each stored condition can be used for that only once. The
 * first refusal ends the check.
 */
#include "coach/reminders/rules/rule_bounds.hpp"
#include <algorithm>
#include <cmath>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_check.hpp"

namespace tarnivel::coach {

namespace {

// Some bounds hold only in one form of the condition.
bool applies(ConditionKind kind, std::string_view field, const Json& condition) {
    // Roster numbers are optional, so just those given are checked. An `objective_state` has a
    // number only with "spawn_within".
    if (kind == ConditionKind::roster) return condition.contains(field);
    return kind != ConditionKind::objective_state || text_of(condition["state"]) == "spawn_within";
}

// The range test comes first, so that a value that isn't a number never gets to be rounded. For a
// whole field 3.0 passes and 2.5 doesn't.
bool is_within(const NumberBounds& bounds, const Json& value) {
    return number_within(value, bounds.least, bounds.most) &&
           (!bounds.is_whole || *value.as_f64() == std::floor(*value.as_f64()));
}

// An enemy's level can't be known early enough any more.
bool is_retired(const Json& condition) {
    const ConditionKind kind = condition_kind(condition);
    return text_of(condition["team"]) == "enemy" &&
           ((kind == ConditionKind::stat && text_of(condition["metric"]) == "level") ||
            (kind == ConditionKind::roster && condition.contains("minLevel")));
}

// The conditions that a rule had so far. Each of them excuses one equal condition.
class StoredConditions {
public:
    // Holds a view of the conditions, so the stored rule must outlive this object.
    explicit StoredConditions(const Json& conditions) : conditions_(conditions.items()) {}
    bool excuse(const Json& condition) {
        // An index goes into `taken_` once. With one stored condition and two equal new ones, the
        // first is excused and the second isn't.
        for (std::size_t i = 0; i < conditions_.size(); ++i)
            if (conditions_[i] == condition && taken_.insert(i).second) return true;
        return false;
    }

private:
    std::span<const Json> conditions_;
    std::set<std::size_t> taken_;
};

struct Refusal {
    std::string_view field;
    double least, most;
};

std::optional<Refusal> refusal_of(const Json& condition, StoredConditions& stored) {
    // The refusal carries a name of its own here in place of a field's.
    if (is_retired(condition) && !stored.excuse(condition)) return Refusal{"retired_enemy_level", 1, 18};

    const ConditionKind kind = condition_kind(condition);
    const bool is_spawn = kind == ConditionKind::objective_spawn;
    for (const Json& checked : condition_catalog()[text_of(condition["kind"])]["checkedWhenSaved"].items()) {
        const std::string_view field = text_of(checked);
        if (!applies(kind, field, condition)) continue;
        const NumberBounds bounds = bounds_of(condition, field);
        // Only an `objective_spawn` is excused for being stored before; numbers of other kinds
        // must lie within their bounds each time.
        if (!is_within(bounds, condition[field]) && !(is_spawn && stored.excuse(condition)))
            return Refusal{field, bounds.least, bounds.most};
    }

    if (!is_spawn || !condition.contains("minValue")) return {};
    // `minValue` must be below `value`: with a value of 90 it may be 1 to 89, and 90 is refused
    // with those bounds. A missing `value` counts as 0, so no `minValue` fits it.
    const auto least = condition["minValue"].as_u64();
    const double value = condition["value"].as_f64().value_or(0);
    if (least && *least >= 1 && static_cast<double>(*least) < value) return {};
    return Refusal{"minValue", 1, std::max(value - 1, 1.0)};
}

}

Result<> check_reminder_numeric_bounds(const Json& rules, const Json& stored_rules) {
    if (!rules.is_array()) return fail("invalid_reminders");
    for (const Json& rule : rules.items()) {
        const Json& stored = record_by_id(stored_rules, rule["id"]);
        if (const Json* branches = rule.find("branches")) {
            // Branches are paired by id among the stored rule's branches. The fields beside
            // `branches` aren't checked.
            TRY(check_reminder_numeric_bounds(*branches, stored["branches"]));
            continue;
        }
        if (!can_be_noticed(rule) && can_be_noticed(stored)) return fail("invalid_reminder");
        // Shared by all conditions of the rule, so that an excuse used by one is gone for the
        // next.
        StoredConditions excuses(stored["conditions"]);
        const auto conditions = rule["conditions"].items();
        // `conditionIndex` counts from zero. For a condition in a branch, `ruleId` is the branch's
        // id, because the branches were passed in as rules.
        for (std::size_t i = 0; i < conditions.size(); ++i)
            if (const auto refused = refusal_of(conditions[i], excuses))
                return fail(Json::object({{"conditionIndex", i},
                                          {"error", "invalid_condition"},
                                          {"field", refused->field},
                                          {"max", refused->most},
                                          {"min", refused->least},
                                          {"ruleId", rule["id"]}})
                                .to_text());
    }
    return {};
}

}
