/*
 * Works out whom a rule addresses and what it is about. RuleScope reads the champions and roles
 * out of the JSON once, and same_match_scope compares two of these, letting a value that either
 * side leaves out match anything.
 */
#include "coach/reminders/rules/rule_scope.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::coach {

namespace {

std::optional<std::string> champion_in(const Json& scope, const char* whom) {
    const auto name = scope[whom].as_text();
    return name ? std::optional(champion_key_from_alias(*name)) : std::nullopt;
}

bool differ(const std::optional<std::string>& a, const std::optional<std::string>& b) { return a && b && *a != *b; }

}

RuleScope::RuleScope(const Json& rule) {
    if (const Json* scope = rule.find("matchScope")) {
        own_champion = champion_in(*scope, "ownChampion");
        lane_opponent = champion_in(*scope, "laneOpponent");
    }
    if (const Json& named = rule["roles"]; named.is_array()) roles = texts_of(named);
}

bool same_match_scope(const RuleScope& a, const RuleScope& b) {
    if (differ(a.own_champion, b.own_champion) || differ(a.lane_opponent, b.lane_opponent)) return false;
    // One shared role is enough: TOP and MID overlap with MID alone. An empty list overlaps with
    // no other list.
    return !a.roles || !b.roles || std::ranges::find_first_of(*a.roles, *b.roles) != a.roles->end();
}

// A topic given by the rule wins over the one drawn from its conditions. The view can point into
// the rule, so the rule must outlive it.
std::optional<std::string_view> rule_topic(const Json& rule) {
    if (const auto topic = rule["topic"].as_text()) return topic;
    const bool calls_jungler = std::ranges::any_of(rule["conditions"].items(), [](const Json& condition) {
        return condition_kind(condition) == ConditionKind::jungle_call;
    });
    return calls_jungler ? std::optional<std::string_view>("jungle") : std::nullopt;
}

Json sorted_rule_roles(const Json& rule) {
    Json::Items roles;
    for (const Json& role : rule["roles"].items())
        if (role.is_text()) roles.push_back(role);
    // An empty array gives null just like a missing one, so both compare as equal in a definition.
    if (roles.empty()) return {};
    std::ranges::sort(roles, {}, text_of);
    return roles;
}

}
