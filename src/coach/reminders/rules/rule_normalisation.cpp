/*
 * Rewrites rules into one stored form and then validates the result. normalize_reminder_rules
 * walks the list, fills in missing defaults and merges the weights of team differences, and hands
 * the finished list to validate_reminder_rules. The branches of a rule take the same path as a
 * list of their own, one level down, before the rule itself is finished.
 */
#include "coach/reminders/rules/rule_normalisation.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/reminders/rules/rule_check.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t largest_set = 2 << 20;
constexpr double least_weight = 0.1, most_weight = 10;
// Terms are stored in this order, whatever order they came in, and the index here is also the
// index into the sums.
constexpr std::array<std::string_view, 7> positions{"any", "TOP", "JUNGLE", "MID", "ADC", "SUPPORT", "team"};

struct Default {
    ConditionKind kind;
    std::string_view key;
    int value;
};
// Written only where the key is missing. A wrong value that is present stays, for the validation
// to judge.
constexpr Default defaults[] = {{ConditionKind::alive_lead_ending, "seconds", 10},
                                {ConditionKind::local_count, "horizonSeconds", 20},
                                {ConditionKind::local_fight_odds, "horizonSeconds", 20},
                                {ConditionKind::recent_structure_kill, "seconds", 45}};

// One decimal, within the limits: 0.04 rounds to 0 and is raised to 0.1, and 12 comes down to 10.
// Whole weights are stored as integers, so 3.0 becomes 3.
Json rounded_weight(double sum) {
    const double weight = std::clamp(std::round(sum * 10) / 10, least_weight, most_weight);
    return weight == std::floor(weight) ? Json(static_cast<int>(weight)) : Json(weight);
}

Result<Json> normalized_terms(const Json& terms) {
    // An empty slot means that the position wasn't named, which differs from a sum of 0: a weight
    // of 0 is accepted and ends up as 0.1.
    std::array<std::optional<double>, positions.size()> sums;
    for (const Json& term : terms.items()) {
        const auto position = std::ranges::find(positions, text_of(term["position"]));
        const Json* given = term.find("weight");
        const auto weight = given ? given->as_f64() : 1;
        if (position == positions.end() || !weight || !std::isfinite(*weight) || *weight < 0)
            return fail("invalid_terms");
        auto& sum = sums[static_cast<std::size_t>(position - positions.begin())];
        // Terms for the same position add up, and a term without a weight counts as 1. MID without
        // a weight and MID with 0.5 become one term of 1.5.
        sum = sum.value_or(0) + *weight;
    }
    Json normal = Json::array();
    for (std::size_t i = 0; i < positions.size(); ++i)
        if (sums[i]) normal.push(Json::object({{"position", positions[i]}, {"weight", rounded_weight(*sums[i])}}));
    if (normal.empty()) return fail("invalid_terms");
    return normal;
}

Result<> normalize_branches(Json& rule) {
    constexpr std::string_view invalid = "invalid_reminder_branches";
    Json& branches = rule.member("branches");
    const bool nested = std::ranges::any_of(std::as_const(branches).items(),
                                            [](const Json& branch) { return branch.contains("branches"); });
    // Branches within branches are refused before the call below, which keeps the recursion to one
    // level.
    if (!branches.is_array() || nested) return fail(std::string(invalid));
    // This also validates the branches as a set, so their ids must differ from one another. It has
    // to come before the hoisting, so that the rule gets fields already in their stored form.
    branches = TRY(normalize_reminder_rules(std::move(branches)));
    hoist_first_branch_fields(rule);
    return {};
}

Result<> normalize_condition(Json& condition) {
    const ConditionKind kind = condition_kind(condition);
    for (const Default& each : defaults)
        if (kind == each.kind && !condition.contains(each.key)) condition.set(each.key, each.value);
    return kind == ConditionKind::team_diff ? normalize_team_weights(condition) : Result<>();
}

Result<> normalize_rule(Json& rule) {
    if (!rule.is_object()) return fail("invalid_rule");
    if (rule.contains("branches")) TRY(normalize_branches(rule));
    if (std::as_const(rule)["conditions"].is_array())
        for (Json& condition : rule.member("conditions").items()) TRY(normalize_condition(condition));
    if (std::as_const(rule)["valueSources"].is_array())
        for (Json& source : rule.member("valueSources").items()) TRY(normalize_team_weights(source));
    return {};
}

}

// Serves both team_diff conditions and value sources. A side that is missing stays missing, but
// one that is present needs at least one term.
Result<> normalize_team_weights(Json& difference) {
    if (!difference.is_object()) return fail("invalid_terms");
    for (const char* side : {"my", "enemy"})
        if (const Json* terms = difference.find(side)) difference.set(side, TRY(normalized_terms(*terms)));
    return {};
}

Result<Json> normalize_reminder_rules(Json rules) {
    if (json_text_size(rules) > largest_set) return fail("rules_too_large");
    if (!rules.is_array()) return fail("invalid_rules");
    // Changes the rules in place, in this function's own value. A failure halfway returns only the
    // error, never a half-finished list.
    for (Json& rule : rules.items()) TRY(normalize_rule(rule));
    TRY(validate_reminder_rules(rules));
    return rules;
}

}
