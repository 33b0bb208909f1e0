#include "coach/reminders/rules/rule_bounds.hpp"
#include <algorithm>
#include <cmath>
#include <set>
#include "base/core/json_fields.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"

namespace tarnivel::coach {

namespace {

// The numbers whose bounds a new condition must keep. Others are free, or judged with the rule.
struct BoundField {
    std::string_view kind, field;
};
constexpr BoundField bound_fields[] = {
    {"stat", "value"},
    {"roster", "minLevel"},
    {"at_time", "value"},
    {"team_diff", "value"},
    {"alive_diff", "value"},
    {"alive_diff", "withinSeconds"},
    {"self_vitals", "value"},
    {"self_travel", "seconds"},
    {"local_count", "horizonSeconds"},
    {"local_count", "value"},
    {"before_time", "value"},
    {"cannon_wave", "value"},
    {"nearby_count", "value"},
    {"respawn_within", "value"},
    {"respawn_within", "count"},
    {"objective_spawn", "value"},
    {"lane_over_river", "holdSeconds"},
    {"ally_lane_state", "value"},
    {"objective_reach", "seconds"},
    {"objective_reach", "count"},
    {"objective_state", "value"},
    {"local_fight_odds", "horizonSeconds"},
    {"enemy_jungler_seen", "withinSeconds"},
    {"enemy_sighted_area", "value"},
    {"enemy_sighted_area", "withinSeconds"},
    {"enemy_unseen_count", "value"},
    {"enemy_unseen_count", "seconds"},
    {"enemy_jungler_reach", "seconds"},
    {"enemy_jungler_reach", "maxAge"},
    {"enemy_jungler_unseen", "seconds"},
};
constexpr double most_lane_return = 300;

struct Bounds {
    double least, most;
    bool whole;
};
Bounds bounds_of(const BoundField& each, const Json& condition) {
    const Json& known = numeric_spec_of(each.kind, each.field);
    const bool is_return = each.kind == "stat" && text_of(condition["metric"]) == "lane_return";
    return {known["min"].as_f64().value_or(0), is_return ? most_lane_return : known["max"].as_f64().value_or(0),
            known["integer"].as_bool().value_or(false)};
}

bool applies(const BoundField& each, const Json& condition) {
    if (text_of(condition["kind"]) != each.kind) return false;
    if (each.kind == "roster") return condition.contains(each.field);
    return each.kind != "objective_state" || text_of(condition["state"]) == "spawn_within";
}

bool is_within(const Bounds& bounds, const Json& value) {
    const auto number = value.as_f64();
    return number && *number >= bounds.least && *number <= bounds.most &&
           (!bounds.whole || *number == std::floor(*number));
}

// An enemy's level can't be known early enough any more.
bool is_retired(const Json& condition) {
    const std::string_view kind = text_of(condition["kind"]);
    return text_of(condition["team"]) == "enemy" && ((kind == "stat" && text_of(condition["metric"]) == "level") ||
                                                     (kind == "roster" && condition.contains("minLevel")));
}

// The conditions that a rule had so far. Each of them excuses one equal condition.
class StoredConditions {
public:
    explicit StoredConditions(const Json& conditions) : conditions_(conditions.items()) {}
    bool excuse(const Json& condition) {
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
    if (is_retired(condition) && !stored.excuse(condition)) return Refusal{"retired_enemy_level", 1, 18};

    const bool is_spawn = text_of(condition["kind"]) == "objective_spawn";
    for (const BoundField& each : bound_fields) {
        if (!applies(each, condition)) continue;
        const Bounds bounds = bounds_of(each, condition);
        if (!is_within(bounds, condition[each.field]) && !(is_spawn && stored.excuse(condition)))
            return Refusal{each.field, bounds.least, bounds.most};
    }

    if (!is_spawn || !condition.contains("minValue")) return {};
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
            TRY(check_reminder_numeric_bounds(*branches, stored["branches"]));
            continue;
        }
        StoredConditions excuses(stored["conditions"]);
        const auto conditions = rule["conditions"].items();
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
