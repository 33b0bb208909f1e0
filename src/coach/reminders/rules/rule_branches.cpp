/*
 * Checks rules that are split into branches and turns the branches into rules of their own. A
 * branch must be a complete rule that at least one role can use, which depends on the rule's roles
 * and on who receives the calls its conditions wait for. Expansion then gives each enabled branch
 * a derived id, marks it with the ids it came from, and passes on what belongs to the whole rule.
 * Session rules can be expanded within a list, and a rule can take over the fields of its first
 * branch.
 */
#include "coach/reminders/rules/rule_branches.hpp"
#include <algorithm>
#include <array>
#include <set>
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/reminders/rules/condition_logic.hpp"
#include "coach/reminders/rules/decision_sources.hpp"
#include "coach/reminders/rules/reminder_books.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "coach/reminders/rules/rule_roles.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t longest_source = 1200, longest_reason = 200;

// Blank text is refused, but the length is counted with the spaces around it.
bool is_filled_text(const Json& value, std::size_t longest) {
    const auto text = value.as_text();
    return text && !trim(*text).empty() && count_characters(*text) <= longest;
}

// `matchScope` and `sessionOnly` belong to the whole rule and are handed down on expansion, as are
// the keys with an underscore. A branch that brought its own could pass for an expanded one.
// Branches can't be nested.
bool is_branch(const Json& branch) {
    return rule_fits_any_role(branch) && branch.is_object() && !branch.contains("matchScope") &&
           !branch.contains("branches") && !branch.contains("unsupportedBranches") &&
           std::ranges::none_of(branch.members(), [](const Json::Member& each) { return each.key.starts_with('_'); }) &&
           branch["sessionOnly"].as_bool() != true &&
           (!branch.contains("sourceText") || is_filled_text(branch["sourceText"], longest_source));
}

bool are_unsupported_branches(const Json& branches) {
    std::set<std::string_view> ids;
    return branches.is_array() && std::ranges::all_of(branches.items(), [&](const Json& each) {
               const std::string_view id = each["id"].as_text().value_or("");
               // The size of three leaves room for `id`, `sourceText` and `reason` and nothing
               // else. Inserting the id also refuses a second branch with the same one.
               return each.size() == 3 && is_rule_id(id) && ids.insert(id).second &&
                      is_filled_text(each["sourceText"], longest_source) &&
                      is_filled_text(each["reason"], longest_reason);
           });
}

bool condition_admits(const Json& condition, std::string_view role) {
    const auto positions = decision_source_positions(condition["kind"].as_text().value_or(""));
    // Kinds that wait for no call have no positions and suit every role.
    return positions.empty() || std::ranges::find(positions, role) != positions.end();
}

}

Result<> check_rule_branches(const Json& rule) {
    constexpr std::string_view invalid = "invalid_reminder_branches";
    const Json* branches = rule.find("branches");
    const Json* unsupported = rule.find("unsupportedBranches");
    // A rule without branches passes, unless it lists unsupported ones.
    if (!branches) return unsupported ? Result<>(fail(std::string(invalid))) : Result<>();
    if (branches->items().empty() || !std::ranges::all_of(branches->items(), is_branch) ||
        (unsupported && !are_unsupported_branches(*unsupported)))
        return fail(std::string(invalid));
    return validate_reminder_rules(*branches);
}

bool role_fits_rule(const Json& rule, std::string_view role) {
    if (!rule_applies_to_role(rule, role)) return false;
    const auto conditions = rule["conditions"].items();
    const auto admits = [&](const Json& condition) { return condition_admits(condition, role); };
    const auto logic = check_condition_logic(rule);
    // Logic that fails its check is treated like none, and `op` decides. For two calls whose
    // receivers differ, "or" suits the roles of either, while "and" suits nobody.
    if (!logic || !*logic)
        return rule["op"].as_text() == "or" ? std::ranges::any_of(conditions, admits)
                                            : std::ranges::all_of(conditions, admits);
    // One clause is enough, but the role must suit each condition in it: clause 5 (binary 101)
    // asks for the first and third and ignores the second.
    return any_clause_holds(**logic, conditions, admits);
}

bool rule_fits_any_role(const Json& rule) {
    // Tested first, because "and" over no conditions would suit every role.
    return !rule["conditions"].items().empty() &&
           std::ranges::any_of(CANONICAL_ROLES, [&](std::string_view role) { return role_fits_rule(rule, role); });
}

std::string derived_branch_id(std::string_view parent_id, std::string_view branch_id) {
    // Hashing an array keeps the border between the ids: "a" with "bc" differs from "ab" with "c".
    // The same pair gives the same id each time.
    return "branch-" + sha256_hex(Json::array({parent_id, branch_id}).to_text());
}

std::vector<Json> expand_rule_branches(const Json& rule) {
    // A rule without branches comes back as it is, even when disabled; a disabled one with
    // branches gives nothing.
    if (!rule["branches"].is_array()) return {rule};
    const auto id = rule["id"].as_text();
    std::vector<Json> expanded;
    if (rule["enabled"].as_bool() != true || !id) return expanded;
    for (const Json& branch : rule["branches"].items()) {
        const auto branch_id = branch["id"].as_text();
        if (branch["enabled"].as_bool() != true || branch["teachingPanelOnly"].as_bool() == true || !branch_id)
            continue;
        Json value = branch;
        value.set("id", derived_branch_id(*id, *branch_id));
        value.set("_logicalRuleId", *id);
        value.set("_branchId", *branch_id);
        if (rule["sessionOnly"].as_bool() == true) value.set("sessionOnly", true);
        if (const Json* scope = rule.find("matchScope")) value.set("matchScope", *scope);
        // Works on the copy, so the branch in the lesson keeps the conditions that name its
        // champions.
        import_champion_book(value, rule);
        expanded.push_back(std::move(value));
    }
    return expanded;
}

std::vector<Json> expand_session_rule_branches(std::vector<Json> rules) {
    std::vector<Json> expanded;
    for (Json& rule : rules) {
        // Such a rule is replaced in place by its branches, and vanishes if none is enabled. Other
        // rules keep their branches and their order.
        if (rule["sessionOnly"].as_bool() == true && rule.contains("branches"))
            std::ranges::move(expand_rule_branches(rule), std::back_inserter(expanded));
        else
            expanded.push_back(std::move(rule));
    }
    return expanded;
}

void hoist_first_branch_fields(Json& rule) {
    constexpr std::array fields{
        "text",         "op",    "cooldownSec", "cooldownByDensity", "delaySec", "conditions", "conditionLogic",
        "valueSources", "speak", "light",       "capsule",           "sound",    "showText",   "maxPerGame",
        "tier",         "roles", "topic"};
    const auto branches = rule["branches"].items();
    if (branches.empty()) return;
    // A copy, because setting fields on the rule may move what the branches refer to.
    const Json first = branches.front();
    for (const char* field : fields) {
        if (const Json* value = first.find(field))
            rule.set(field, Json(*value));
        else
            rule.erase(field);
    }
}

}
