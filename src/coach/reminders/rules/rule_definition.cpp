/*
 * Reduces a rule to a JSON object in a settled form, so that two rules can be compared by what
 * they do, as objects or as text. Defaults are written out and conditions and roles are sorted,
 * which makes rules equal that differ only in such details. Branches go through rule_definition
 * again, each as a rule of its own.
 */
#include "coach/reminders/rules/rule_definition.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/rules/rule_scope.hpp"

namespace tarnivel::coach {

namespace {

// Their order means nothing, unless the logic names them by their place or the text takes its values from them.
Json sorted_conditions(const Json& rule) {
    const auto conditions = rule["conditions"].items();
    if (rule.contains("conditionLogic") || text_of(rule["text"]).contains('{'))
        return Json::Items(conditions.begin(), conditions.end());
    // Sorting by written text gives the same conditions the same order however they were listed.
    // The pointers lead into the rule, which must stay unchanged until the copies are made.
    std::vector<std::pair<std::string, const Json*>> by_text;
    for (const Json& condition : conditions) by_text.emplace_back(condition.to_text(), &condition);
    std::ranges::stable_sort(by_text, {}, [](const auto& each) -> const std::string& { return each.first; });
    Json sorted = Json::array();
    for (const auto& [text, condition] : by_text) sorted.push(*condition);
    return sorted;
}

// A definition leaves out enabled, so each branch has it alongside. Switching a branch off thus
// changes the definition of its parent.
Json branch_definitions(const Json& branches) {
    Json definitions = Json::array();
    for (const Json& branch : branches.items())
        definitions.push(Json::object({{"enabled", branch["enabled"]}, {"definition", rule_definition(branch)}}));
    return definitions;
}

}

Json rule_definition(const Json& rule) {
    Json definition = Json::object({{"conditions", sorted_conditions(rule)},
                                    {"cooldownSec", rule["cooldownSec"].as_f64()},
                                    {"delaySec", rule["delaySec"].as_u64().value_or(0)},
                                    {"speak", rule["speak"].as_bool().value_or(true)},
                                    {"roles", sorted_rule_roles(rule)}});
    for (const char* key : {"text", "op", "cooldownByDensity", "valueSources", "light", "capsule", "sound", "showText",
                            "maxPerGame", "tier", "topic"})
        definition.set(key, rule[key]);
    // Set only where the rule has them, unlike the keys above, so the text for other rules doesn't
    // mention them.
    for (const char* key : {"matchScope", "conditionLogic"})
        if (const Json* value = rule.find(key)) definition.set(key, *value);
    if (const Json& branches = rule["branches"]; branches.is_array()) {
        definition.set("branches", branch_definitions(branches));
        definition.set("unsupportedBranches", rule["unsupportedBranches"]);
    }
    return definition;
}

std::string rule_definition_text(const Json& rule) { return rule_definition(rule).to_text(); }

bool same_rule_content(const Json& a, const Json& b) { return rule_definition(a) == rule_definition(b); }

}
