/*
 * Carries the player's choices from the rules of an old revision to those of a new one, whose ids
 * are all different. For each new rule it finds the earlier one, copies the switched-off state,
 * and notes which old id leads to which new id, for branches too. When all pairs are known, the
 * favorites, overrides and conflict choices in the library are rewritten in one pass. Mastered
 * rules are returned for the caller to store.
 */
#include "coach/reminders/library/pack_succession.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/packs/pack_rules.hpp"
#include "coach/reminders/rules/rule_branches.hpp"

namespace tarnivel::coach {

namespace {

std::string_view name_of(const Json& rule) { return trim(text_of(rule["name"])); }
std::string_view id_of(const Json& rule) { return text_of(rule["id"]); }

// Finds a new rule's predecessor. It keeps pointers and views into the list it was built from,
// which must outlive it unchanged.
class EarlierRules {
public:
    explicit EarlierRules(const Json& rules) {
        for (const Json& rule : rules.items()) {
            // If two old rules share name and trigger, the later one replaces the earlier in the
            // map.
            by_name_and_trigger_[{name_of(rule), rule_condition_signature(rule)}] = &rule;
            // Rules without a name can be found by trigger alone; otherwise any two of them would
            // count as the same.
            if (!name_of(rule).empty()) by_name_[name_of(rule)] = &rule;
        }
    }

    const Json* before(const Json& rule) const {
        // Name and trigger together go first, and the name alone is the fallback. A rule that kept
        // its name but fires at another time is still found; one that was renamed is not.
        const auto exact = by_name_and_trigger_.find({name_of(rule), rule_condition_signature(rule)});
        if (exact != by_name_and_trigger_.end()) return exact->second;
        const auto named = by_name_.find(name_of(rule));
        return named == by_name_.end() ? nullptr : named->second;
    }

private:
    std::map<std::pair<std::string_view, std::string>, const Json*> by_name_and_trigger_;
    std::map<std::string_view, const Json*> by_name_;
};

const Json* branch_before(const Json& branch, const Json& old_rule) {
    const std::string trigger = rule_condition_signature(branch);
    const auto old_branches = old_rule["branches"].items();
    // More lenient than for whole rules: the same name or the same trigger is enough, and the
    // first old branch with either is taken.
    const auto found = std::ranges::find_if(old_branches, [&](const Json& old) {
        return (!name_of(branch).empty() && name_of(old) == name_of(branch)) ||
               rule_condition_signature(old) == trigger;
    });
    return found == old_branches.end() ? nullptr : &*found;
}

void keep_switched_off(Json& rule, const Json& old) {
    // Works in one direction only: an old rule that was on doesn't switch a new one on.
    if (old["enabled"].as_bool() == false) rule.set("enabled", false);
}

// The player's choices name a rule or one of its branches.
using Successors = std::map<std::string, std::string, std::less<>>;

// Takes a single step, and ids without a successor stay as they are.
void follow(std::string& id, const Successors& successors) {
    if (const auto successor = successors.find(id); successor != successors.end()) id = successor->second;
}

void follow_all(ReminderLibrary& library, const Successors& successors) {
    for (auto* ids : {&library.favorite_rule_ids, &library.builtin_overrides})
        for (std::string& id : *ids) follow(id, successors);
    // Only the chosen id changes; the trigger it is filed under stays.
    for (auto& [trigger, choice] : library.conflict_choices) follow(choice, successors);
}

}

std::vector<std::string> carry_rule_state(ReminderLibrary& library, const Json& old_rules, Json& new_rules,
                                          const std::vector<std::string>& old_mastered_ids) {
    const EarlierRules earlier(old_rules);
    std::vector<std::string> mastered;
    Successors successors;
    for (Json& rule : new_rules.items()) {
        const Json* old = earlier.before(rule);
        if (!old) continue;
        const std::string id(id_of(rule));
        keep_switched_off(rule, *old);
        // emplace keeps the first entry. If two new rules follow the same old one, the player's
        // choices go to the first, though both take over its switched-off state.
        successors.emplace(id_of(*old), id);
        if (std::ranges::find(old_mastered_ids, id_of(*old)) != old_mastered_ids.end()) mastered.push_back(id);

        if (!std::as_const(rule)["branches"].is_array()) continue;
        for (Json& branch : rule.member("branches").items()) {
            const Json* old_branch = branch_before(branch, *old);
            if (!old_branch) continue;
            keep_switched_off(branch, *old_branch);
            // A branch is named by an id derived from its own and its rule's, so this pair is
            // needed although the rule has its pair already.
            successors.emplace(derived_branch_id(id_of(*old), id_of(*old_branch)),
                               derived_branch_id(id, id_of(branch)));
        }
    }
    follow_all(library, successors);
    return mastered;
}

}
