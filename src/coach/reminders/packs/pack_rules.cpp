/*
 * Compares the rules of packs with the program's own reminders and with each other.
 * builtin_family_of_rule names the family of built-in reminders that a plain pack rule resembles.
 * For rules among themselves there are three measures: rule_condition_signature for the same
 * conditions, rule_moment_keys for a quick lookup by text, and conditions_same_moment for the
 * exact answer on two conditions. The families and the keys rest on only_condition, so a rule with
 * several conditions has neither.
 */
#include "coach/reminders/packs/pack_rules.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <array>
#include <cmath>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_roles.hpp"
#include "coach/speech/copy.hpp"

namespace tarnivel::coach {

namespace {

// The bucket must not be shorter than same_time: times up to 5 seconds apart then lie in the same
// bucket or in neighbouring ones, which is as far as rule_moment_keys reaches.
constexpr double time_bucket = 5, same_time = 5;        // seconds
constexpr double opening_from = 135, opening_to = 145;  // the program's own opening reminder comes in between
constexpr double near_builtin_lead = 10;                // seconds

// What else tells two conditions of a kind apart
struct MomentFields {
    ConditionKind kind;
    // Unused places stay empty and are skipped by moment_fields_of. Seven is what the event row
    // needs.
    std::array<std::string_view, 7> fields;
};
constexpr MomentFields moment_fields[] = {
    {ConditionKind::item, {"team", "position", "itemId"}},
    {ConditionKind::event, {"event", "team", "byTeam", "structureTeam", "structureLane", "turretTier", "dragonType"}},
    {ConditionKind::jungle_call, {"call"}},
    {ConditionKind::resource_call, {"call"}},
    {ConditionKind::objective_spawn, {"objective"}},
};

std::vector<std::string_view> moment_fields_of(ConditionKind kind) {
    std::vector<std::string_view> fields;
    for (const MomentFields& entry : moment_fields)
        if (entry.kind == kind)
            std::ranges::copy_if(entry.fields, std::back_inserter(fields), [](auto field) { return !field.empty(); });
    return fields;
}

bool equal_or_any(const Json& a, const Json& b) { return a == b || text_of(a) == "any" || text_of(b) == "any"; }

// A rule for the jungle alone doesn't count; one other role that it applies to is enough.
bool opens_laning(const Json& rule, const Json& condition) {
    return text_of(condition["team"]) == "my" && text_of(condition["position"]) == "self" &&
           number_within(condition["value"], opening_from, opening_to) &&
           std::ranges::any_of(CANONICAL_ROLES, [&](std::string_view role) {
               return role != "JUNGLE" && rule_applies_to_role(rule, role);
           });
}

bool announces_objective(const Json& rule, const Json& condition) {
    const std::string_view objective = text_of(condition["objective"]);
    const auto lead = objective_advisory_lead_secs(objective);
    const auto value = condition["value"].as_f64();
    // With a lead of 60 seconds, values from 50 to 70 would count. The same role has to satisfy
    // both the rule and the program's call.
    return lead && value && std::abs(*value - *lead) <= near_builtin_lead &&
           std::ranges::any_of(CANONICAL_ROLES, [&](std::string_view role) {
               return rule_applies_to_role(rule, role) && objective_call_applies(role, objective);
           });
}

// The bucket is a whole number held in a double: 140 seconds give 28 and the key "at_time:28".
std::string time_key(double bucket) { return fmt::format("at_time:{}", rounded_i64(bucket)); }

}

const Json& only_condition(const Json& rule) {
    // Shared by all calls, so that a reference can be returned for "none" too. Otherwise it leads
    // to the rule's condition, and the rule has to be kept while it is used.
    static const Json none;
    const auto conditions = rule["conditions"].items();
    return conditions.size() == 1 && conditions.front()["kind"].is_text() ? conditions.front() : none;
}

bool is_plain_pack_rule(const Json& rule) {
    if (rule.contains("branches") || rule["_logicalRuleId"].is_text()) return false;
    const std::string_view origin = text_of(rule["origin"]);
    return std::ranges::any_of(std::array{"plaza:", "code:", "official:", "creator_pack:"},
                               [&](const char* source) { return origin.starts_with(source); });
}

std::optional<std::string_view> builtin_family_of_rule(const Json& rule) {
    // A missing speak counts as spoken.
    if (!is_plain_pack_rule(rule) || rule["speak"].as_bool() == false) return {};
    const Json& condition = only_condition(rule);
    const ConditionKind kind = condition_kind(condition);
    // A missing position passes here as well; "any" is what rules an opponent out.
    const bool names_opponent = text_of(condition["team"]) == "enemy" && text_of(condition["position"]) != "any";
    if (kind == ConditionKind::stat && names_opponent && text_of(condition["metric"]) == "lane_return")
        return "returns";
    // An item given by nameContains has no number and belongs to no family.
    if (kind == ConditionKind::item && names_opponent && condition["itemId"].as_u64()) return "opponents";
    if (kind == ConditionKind::at_time && opens_laning(rule, condition)) return "opening";
    if (kind == ConditionKind::objective_spawn && announces_objective(rule, condition)) return "resources";
    return {};
}

std::string rule_condition_signature(const Json& rule) {
    // No delay and a delay of 0 give the same signature.
    const Json delay = rule["delaySec"].as_u64().value_or(0);
    const Json& conditions = rule["conditions"];
    // With conditionLogic the order of the conditions is part of the signature, and the fourth
    // element keeps it apart from the form below.
    if (const Json* logic = rule.find("conditionLogic"))
        return sha256_hex(
            Json::array({conditions.is_array() ? conditions : Json::array(), rule["op"], *logic, delay}).to_text());

    // In whatever order the player has put them
    std::vector<std::string> texts;
    for (const Json& condition : conditions.items()) texts.push_back(condition.to_text());
    // Sorting the texts makes A, B and B, A come out alike.
    std::ranges::sort(texts);
    return sha256_hex(fmt::format("[[{}],{},{}]", fmt::join(texts, ","), rule["op"].to_text(), delay.to_text()));
}

std::vector<std::string> rule_moment_keys(const Json& rule, MomentReach reach) {
    const Json& condition = only_condition(rule);
    if (condition.is_null()) return {};
    const ConditionKind kind = condition_kind(condition);
    const auto value = condition["value"].as_f64();
    if (kind == ConditionKind::at_time) {
        if (!value) return {};
        const double bucket = std::floor(*value / time_bucket);
        if (reach == MomentReach::own) return {time_key(bucket)};
        // 144 seconds give buckets 27, 28 and 29, so a rule at 149 with its own key 29 is found.
        // So is one at 135 in bucket 27, though it is 9 seconds away; conditions_same_moment tells
        // the two apart.
        return {time_key(bucket - 1), time_key(bucket), time_key(bucket + 1)};
    }
    if (kind == ConditionKind::interval) {
        if (!value) return {};
        return {fmt::format("interval:{}", *value)};
    }
    Json::Items fields;
    // Lane and objective of a call aren't in the key, because "any" matches several values and
    // equal texts can't express that. A kind without a row in moment_fields gets a key from its
    // kind alone.
    for (const std::string_view field : moment_fields_of(kind)) fields.push_back(condition[field]);
    return {Json::array({condition["kind"], Json(std::move(fields))}).to_text()};
}

bool conditions_same_moment(const Json& a, const Json& b) {
    const ConditionKind kind = condition_kind(a);
    if (a["kind"] != b["kind"]) return false;
    const auto value_a = a["value"].as_f64(), value_b = b["value"].as_f64();
    if (kind == ConditionKind::at_time) return value_a && value_b && std::abs(*value_a - *value_b) <= same_time;
    if (kind == ConditionKind::interval) return value_a && value_b && *value_a == *value_b;

    // Two missing members are both null and would compare equal below. Looking at a is enough,
    // since b has to equal it there.
    if (kind == ConditionKind::item && !a["itemId"].as_u64()) return false;
    if (kind == ConditionKind::event && text_of(a["event"]).empty()) return false;
    if (kind == ConditionKind::objective_spawn && text_of(a["objective"]).empty()) return false;
    if (kind == ConditionKind::jungle_call && !equal_or_any(a["lane"], b["lane"])) return false;
    if ((kind == ConditionKind::jungle_call || kind == ConditionKind::resource_call) &&
        !equal_or_any(a["objective"], b["objective"]))
        return false;
    return std::ranges::all_of(moment_fields_of(kind), [&](std::string_view field) { return a[field] == b[field]; });
}

}
