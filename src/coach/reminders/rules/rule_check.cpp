/*
 * Decides whether a whole set of reminder rules can be accepted, and stops at the first rule that
 * can't. Size and shape of the set come first, then check_rule takes each rule through its
 * branches, its density, its own fields and finally its conditions, and the error code tells which
 * stage refused it. The small predicates above it each judge one field. One set of ids is shared
 * by the whole walk, so an id can appear only once in the list. The rules themselves are not
 * changed.
 */
#include "coach/reminders/rules/rule_check.hpp"
#include <algorithm>
#include <set>
#include <string>
#include "base/core/json_size.hpp"
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/rules/condition_checks.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/condition_logic.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/reminders/rules/rule_density.hpp"

namespace tarnivel::coach {

namespace {

// 32 << 20 is 33,554,432, sixteen times the limit that normalize_reminder_rules applies before it
// calls this check, so rules that come that way meet the smaller limit first.
constexpr std::size_t largest_set = 32 << 20, longest_text = 200, longest_name = 120, most_conditions = 6;

bool is_label_character(char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '-'; }

bool is_light(const Json& light) {
    return light.is_object() && only_keys(light, {"color", "holdSec"}) &&
           one_of(light["color"], {"red", "yellow", "green"}) &&
           absent_or(light, "holdSec", [](const Json& seconds) { return whole_within(seconds, 3, 30); });
}

bool is_capsule_icon(const Json& icon) {
    const std::string_view text = icon.as_text().value_or("");
    return !text.empty() && text.size() <= 64 &&
           std::ranges::all_of(text, [](char c) { return is_label_character(c) || c == '/'; });
}

// Either the capsule follows the respawn and has no seconds, or it has whole seconds from 3 to
// 300. Giving both is refused, and so is giving neither.
bool is_capsule(const Json& capsule) {
    const bool follows = capsule.contains("follow");
    return capsule.is_object() && only_keys(capsule, {"show", "icon", "label", "follow", "seconds"}) &&
           one_of(capsule["show"], {"lane", "label", "champion"}) &&
           (follows ? capsule["follow"].as_text() == "respawn" && !capsule.contains("seconds")
                    : whole_within(capsule["seconds"], 3, 300)) &&
           absent_or(capsule, "label",
                     [](const Json& label) {
                         const std::string_view text = label.as_text().value_or("");
                         // Trimming only serves to refuse a blank label. The count is of the
                         // untrimmed text, so two spaces and four letters just fit, and a fifth
                         // letter is too much.
                         return !trim(text).empty() && count_characters(text) <= 6;
                     }) &&
           absent_or(capsule, "icon", is_capsule_icon);
}

// "value7": numbers that the text can name
bool is_value_name(std::string_view name) {
    if (!name.starts_with("value")) return false;
    const std::string_view number = name.substr(5);
    // Accepts value1 to value99. The ban on a leading zero refuses value0 and value07, so each
    // number has a single spelling.
    return !number.empty() && number.size() <= 2 && number.front() != '0' &&
           std::ranges::all_of(number, is_ascii_digit);
}

bool are_value_sources(const Json& sources) {
    std::set<std::string_view> names;
    return sources.is_array() && sources.size() <= 3 && std::ranges::all_of(sources.items(), [&](const Json& source) {
               const std::string_view name = source["name"].as_text().value_or("");
               // The insert fails for a name that was seen before, so two sources can't both fill
               // the same place in the text. An empty array passes.
               return is_value_name(name) && names.insert(name).second &&
                      one_of(source["metric"], {"item_gold", "level", "cs"}) && check_team_diff_side(source["my"]) &&
                      check_team_diff_side(source["enemy"]);
           });
}

bool are_roles(const Json& roles) {
    std::set<std::string_view> seen;
    return !roles.items().empty() && std::ranges::all_of(roles.items(), [&](const Json& role) {
        // is_lane_position must come first, because the text is dereferenced right after it. A
        // role named twice is refused, as is an empty list.
        return is_lane_position(role) && seen.insert(*role.as_text()).second;
    });
}

// For one champion, and perhaps against one other. Books of teaching have their own scope.
bool is_match_scope(const Json& rule, const Json& scope) {
    return has_none(rule, {"championBook", "teachingOrigin"}) && scope.is_object() &&
           only_keys(scope, {"ownChampion", "laneOpponent"}) && names_champion(scope["ownChampion"]) &&
           absent_or(scope, "laneOpponent", names_champion);
}

bool is_topic(const Json& topic) {
    const std::string_view text = topic.as_text().value_or("");
    return !text.empty() && text.size() <= 32 &&
           std::ranges::all_of(text, [](char c) { return is_label_character(c) || c == '_'; });
}

// The text has to exist even when it is blank. Blank is accepted only for a rule that neither
// speaks nor shows text but has a light, a capsule or a sound: "" with speak false and a light
// passes, while "" with speak left out fails, since a missing speak counts as speaking.
bool says_something(const Json& rule) {
    const auto text = rule["text"].as_text();
    if (!text) return false;
    const bool has_text = !trim(*text).empty();
    return has_text || (!has_words(rule) && can_be_noticed(rule));
}

bool is_boolean(const Json& value) { return value.as_bool().has_value(); }

// says_something has to stay first: it proves that there is a text, which the length test further
// down dereferences without asking. Fields wrapped in absent_or may be left out; enabled,
// cooldownSec and op may not. The text is measured after trimming, the name as it stands.
bool is_rule(const Json& rule) {
    return says_something(rule) && absent_or(rule, "speak", is_boolean) && absent_or(rule, "showText", is_boolean) &&
           absent_or(rule, "maxPerGame", [](const Json& most) { return whole_within(most, 1, 20); }) &&
           absent_or(rule, "capsule", is_capsule) &&
           absent_or(rule, "sound",
                     [](const Json& sound) {
                         return one_of(sound, {"ding", "dingdong", "alert"});
                     }) &&
           absent_or(rule, "light", is_light) &&
           absent_or(rule, "tier",
                     [](const Json& tier) {
                         return one_of(tier, {"quiet", "standard", "detailed"});
                     }) &&
           absent_or(rule, "roles", are_roles) &&
           absent_or(rule, "matchScope", [&](const Json& scope) { return is_match_scope(rule, scope); }) &&
           absent_or(rule, "topic", is_topic) && count_characters(trim(*rule["text"].as_text())) <= longest_text &&
           absent_or(rule, "name",
                     [](const Json& name) {
                         const std::string_view text = name.as_text().value_or("");
                         return !trim(text).empty() && count_characters(text) <= longest_name;
                     }) &&
           is_boolean(rule["enabled"]) && absent_or(rule, "sessionOnly", is_boolean) &&
           number_within(rule["cooldownSec"], 0, 3600) &&
           absent_or(rule, "delaySec", [](const Json& delay) { return whole_within(delay, 0, 600); }) &&
           absent_or(rule, "valueSources", are_value_sources) && one_of(rule["op"], {"and", "or"});
}

Result<> check_rule(const Json& rule, std::set<std::string>& ids) {
    TRY(check_rule_branches(rule));
    TRY(check_rule_density(rule));
    const std::string id(rule["id"].as_text().value_or(""));
    // The id is recorded before the rest of the rule is judged. That does no harm, as a failure
    // here ends the whole validation.
    if (!is_rule_id(id) || !ids.insert(id).second || !is_rule(rule)) return fail("invalid_reminder");
    const auto conditions = rule["conditions"].items();
    if (conditions.empty() || conditions.size() > most_conditions) return fail("invalid_conditions");
    const auto logic = TRY(check_condition_logic(rule));
    // Roles matter here only if the logic check gives a true value. The rule then has to fit at
    // least one role, and its failure carries the code for branches.
    if (logic && !rule_fits_any_role(rule)) return fail("invalid_reminder_branches");
    if (!std::ranges::all_of(conditions, [&](const Json& condition) { return is_valid_condition(rule, condition); }))
        return fail("invalid_condition");
    return {};
}

}

// From 1 to 80 characters. Capitals and underscores are allowed on top of the label characters,
// but no slash, space or dot.
bool is_rule_id(std::string_view id) {
    return !id.empty() && id.size() <= 80 &&
           std::ranges::all_of(id, [](char c) { return is_label_character(c) || (c >= 'A' && c <= 'Z') || c == '_'; });
}

// The two defaults are opposite, because an absent boolean equals neither true nor false: without
// speak the rule is heard, without showText it is not read. A rule with neither field therefore
// has words.
bool has_words(const Json& rule) { return rule["speak"].as_bool() != false || rule["showText"].as_bool() == true; }

bool can_be_noticed(const Json& rule) { return has_words(rule) || !has_none(rule, {"light", "capsule", "sound"}); }

Result<> validate_reminder_rules(const Json& rules) {
    if (!rules.is_array() || json_text_size(rules) > largest_set) return fail("invalid_reminders");
    std::set<std::string> ids;
    // An empty array passes, as there is no rule to refuse it.
    for (const Json& rule : rules.items()) TRY(check_rule(rule, ids));
    return {};
}

}
