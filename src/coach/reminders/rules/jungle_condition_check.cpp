#include "base/game/condition_kinds.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_checks.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/decision_sources.hpp"

namespace tarnivel::coach {

namespace {

bool is_jungle_lane(const Json& value) { return one_of(value, {"any", "top", "mid", "bot"}); }
bool is_jungle_pit(const Json& value) { return one_of(value, {"elder", "baron", "dragon", "herald", "voidgrubs"}); }
bool is_jungle_objective(const Json& value) { return value.as_text() == "any" || is_jungle_pit(value); }
bool is_jungle_target(const Json& value) { return one_of(value, {"top", "mid", "bot"}) || is_jungle_pit(value); }

bool has_known_call(const Json& condition) {
    const auto outcomes = decision_source_outcomes(text_of(condition["kind"]));
    return std::ranges::find(outcomes, condition["call"].as_text().value_or("")) != outcomes.end();
}

bool is_valid_teaching_reach(const Json& condition) {
    const Json* reach = condition.find("teachingReachSeconds");
    return !reach || (whole_within(*reach, 5, 90) && condition["side"].as_text() == "my" &&
                      condition["lane"].as_text() == "any" && condition["selfNearby"].as_bool() == true);
}

}

bool is_ally_jungler_relation(std::string_view area) {
    return area == "my_side" || area == "other_side" || area == "ally_jungler_side" || area == "away_from_ally_jungler";
}

bool check_jungle_condition(const Json& c) {
    const ConditionKind kind = condition_kind(c);
    if (kind == ConditionKind::jungle_call)
        return has_known_call(c) && is_jungle_lane(c["lane"]) && is_jungle_objective(c["objective"]);
    if (kind == ConditionKind::resource_call) return has_known_call(c) && is_jungle_objective(c["objective"]);
    if (kind == ConditionKind::self_travel) return is_jungle_target(c["target"]) && whole_in_bounds(c, "seconds");
    if (kind == ConditionKind::self_vitals)
        return one_of(c["metric"], {"health", "resource"}) && number_in_bounds(c, "value");
    if (kind == ConditionKind::lane_over_river)
        return one_of(c["side"], {"my", "enemy"}) && is_jungle_lane(c["lane"]) && whole_in_bounds(c, "holdSeconds") &&
               c["selfNearby"].as_bool() && is_valid_teaching_reach(c);
    if (kind == ConditionKind::ally_lane_state)
        return one_of(c["position"], {"any", "TOP", "MID", "ADC", "SUPPORT"}) &&
               one_of(c["metric"], {"health", "resource", "home"}) && number_in_bounds(c, "value");
    if (kind == ConditionKind::objective_reach)
        return is_jungle_pit(c["objective"]) && whole_in_bounds(c, "seconds") && whole_in_bounds(c, "count");
    if (kind == ConditionKind::enemy_jungler_seen)
        return (one_of(c["area"], {"upper", "lower", "any", "mid"}) ||
                is_ally_jungler_relation(c["area"].as_text().value_or(""))) &&
               whole_in_bounds(c, "withinSeconds");
    if (kind == ConditionKind::enemy_jungler_reach)
        return (c["target"].as_text() == "self" || is_jungle_target(c["target"])) && whole_in_bounds(c, "seconds") &&
               whole_in_bounds(c, "maxAge");
    if (kind == ConditionKind::enemy_jungler_unseen) return whole_in_bounds(c, "seconds");
    return kind == ConditionKind::self_arrive_before_spawn && is_jungle_pit(c["objective"]);
}

}
