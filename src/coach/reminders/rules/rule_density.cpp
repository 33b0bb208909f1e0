/*
 * Ranks the three densities and uses the ranks to check and filter rules. The check ties cooldowns
 * by density to rules with a tier, and holds urgent official rules to no cooldown at all. Applying
 * a density then drops rules that are off or too detailed and writes the matching cooldown over
 * cooldownSec.
 */
#include "coach/reminders/rules/rule_density.hpp"
#include <algorithm>
#include <array>
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

// The order is the ranking: quiet is 0, standard 1, detailed 2.
constexpr std::array<std::string_view, 3> densities{"quiet", "standard", "detailed"};

std::optional<std::ptrdiff_t> rank_of(std::string_view density) {
    const auto found = std::ranges::find(densities, density);
    return found == densities.end() ? std::nullopt : std::optional(found - densities.begin());
}

}

bool is_official_urgent_rule(const Json& rule) {
    return rule["origin"].as_text().value_or("").starts_with("official:jungle-recommended@") &&
           std::ranges::any_of(rule["conditions"].items(), [](const Json& condition) {
               return condition_kind(condition) == ConditionKind::jungle_call &&
                      one_of(condition["call"], {"gank", "rescue", "gank_skip", "countergank", "objective_go",
                                                 "ally_changed", "objective_risk"});
           });
}

Result<> check_rule_density(const Json& rule) {
    const Json* cooldowns = rule.find("cooldownByDensity");
    if (is_official_urgent_rule(rule)) {
        // A missing cooldownSec is refused too, since an absent number doesn't equal 0.
        if (!cooldowns && rule["cooldownSec"].as_f64() == 0.0) return {};
        return fail(R"({"error":"invalid_reminder","field":"cooldownSec","reason":"official_urgent_no_limit"})");
    }
    if (!cooldowns) return {};
    // The object needn't name all three densities, but a key that isn't one of them is refused.
    const bool is_valid = rule.contains("tier") && cooldowns->is_object() &&
                          std::ranges::all_of(cooldowns->members(), [](const Json::Member& each) {
                              return rank_of(each.key) && whole_within(each.value, 0, 3600);
                          });
    if (!is_valid) return fail("invalid_reminder");
    return {};
}

// A rule of tier standard (1) holds at standard and detailed, not at quiet (0). An unknown density
// shuts out every rule that has a tier.
bool rule_tier_allowed(const Json& rule, std::string_view density) {
    if (!rule.contains("tier")) return true;
    const auto tier = rank_of(rule["tier"].as_text().value_or("")), wanted = rank_of(density);
    return tier && wanted && *wanted >= *tier;
}

void apply_density_cooldowns(Json& rules, std::string_view density, std::uint64_t epoch) {
    if (!rules.is_array()) return;
    Json::Items kept;
    for (Json& rule : rules.take_items()) {
        if (rule["enabled"].as_bool() != true || !rule_tier_allowed(rule, density)) continue;
        // The cooldown is copied first, because the pointer leads into the very rule that set
        // changes. Where this density has none, cooldownSec stays.
        if (const Json* cooldown = rule["cooldownByDensity"].find(density)) rule.set("cooldownSec", Json(*cooldown));
        rule.set("_densityEpoch", epoch);
        kept.push_back(std::move(rule));
    }
    rules = Json(std::move(kept));
}

}
