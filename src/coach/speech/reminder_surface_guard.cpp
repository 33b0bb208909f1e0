/*
 * Tells whether a change of rules, an action on the library or a wish in plain text would touch
 * rules with branches or rules that use the in-game light. Two rule lists are compared by rule id,
 * while library actions are judged by their name and the rules they bring, move or delete. Nothing
 * here alters its input.
 */
#include "coach/speech/reminder_surface_guard.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/condition_kinds.hpp"

namespace tarnivel::coach {

namespace {

using Test = bool (*)(const Json& rule);

bool has_branches(const Json& rule) { return rule.contains("branches"); }

// Another rule, or one that is gone or new; whether it is switched on doesn't count.
bool differ(Json before, Json after) {
    // Both rules are copies, so the switch can be erased without changing the caller's lists.
    for (Json* rule : {&before, &after})
        if (rule->is_object()) rule->erase("enabled");
    return !json_values_equivalent(before, after);
}

// Both lists are searched: a removed rule is found only in the old one, an added rule only in the
// new one. If either isn't an array, that counts as a change.
bool any_changes(const Json& expected, const Json& rules, const std::function<bool(const Json&)>& is_touched) {
    return !expected.is_array() || !rules.is_array() || std::ranges::any_of(expected.items(), is_touched) ||
           std::ranges::any_of(rules.items(), is_touched);
}

bool any_rule(const Json& rules, Test touches) { return std::ranges::any_of(rules.items(), touches); }

// The action names just the rule's id, so the loose rules and the rules of each deck are searched
// for it.
bool is_moved(const Json& library, const Json& action, const std::function<bool(const Json&)>& is_touched) {
    auto moves = [&](const Json& rule) { return rule["id"] == action["ruleId"] && is_touched(rule); };
    return std::ranges::any_of(library["looseRules"].items(), moves) ||
           std::ranges::any_of(library["decks"].items(),
                               [&](const Json& deck) { return std::ranges::any_of(deck["rules"].items(), moves); });
}

// Deleting is judged by all rules of the named deck; actions with other names touch nothing here.
bool action_touches(const Json& library, const Json& action, Test touches) {
    const std::string_view name = text_of(action["action"]);
    if (name == "import_pack") return any_rule(action["item"]["rules"], touches);
    if (name == "move_rule") return is_moved(library, action, touches);
    if (name != "delete") return false;
    return any_rule(record_by_id(library["decks"], action["deckId"])["rules"], touches);
}

}

bool rule_uses_in_game_light(const Json& rule) {
    return rule["light"].is_object() || !rule["tier"].is_null() ||
           std::ranges::any_of(rule["conditions"].items(), [](const Json& condition) {
               return condition_kind(condition) == ConditionKind::jungle_call;
           });
}

// A new rule with branches harms none that is there.
bool rules_change_touches_branches(const Json& expected, const Json& rules) {
    // Since the rule may come from either list, this catches branches that were added to an old
    // rule as well as branches taken away, or lost with the whole rule.
    return any_changes(expected, rules, [&](const Json& rule) {
        const Json& before = record_by_id(expected, rule["id"]);
        return has_branches(rule) && !before.is_null() && differ(before, record_by_id(rules, rule["id"]));
    });
}

// Unlike with branches, a new rule counts too: its old side is null, which differs, and its new
// side uses the light. A rule that loses its light counts by its old side.
bool rules_change_touches_light(const Json& expected, const Json& rules) {
    return any_changes(expected, rules, [&](const Json& rule) {
        const Json &before = record_by_id(expected, rule["id"]), &after = record_by_id(rules, rule["id"]);
        return differ(before, after) && (rule_uses_in_game_light(before) || rule_uses_in_game_light(after));
    });
}

bool library_action_touches_branches(const Json& library, const Json& action) {
    return action_touches(library, action, has_branches);
}

// What a shared pack holds isn't known before it is fetched.
bool library_action_touches_light(const Json& library, const Json& action) {
    const std::string_view name = text_of(action["action"]);
    return name == "import_official_pack" || (name == "import_pack" && action["code"].is_text()) ||
           action_touches(library, action, rule_uses_in_game_light);
}

// The text is lowered before the search, so the English phrases in the list have to be lower case.
// They match inside longer text: "Red Lights" contains "red light".
bool text_asks_for_light(std::string_view text) {
    constexpr std::array<std::string_view, 10> words{
        "亮灯",     "绿灯",        "黄灯",         "红灯",     "提醒灯", "turn on the light",
        "light up", "green light", "yellow light", "red light"};
    const std::string lower = to_lower(text);
    return std::ranges::any_of(words, [&](std::string_view word) { return lower.contains(word); });
}

}
