/*
 * Checks the open numbers that come with a request and later puts the player's values in their
 * place. probe_missing_slots fills them with their least values for a trial, composes a rule and
 * compares the slots with the catalog's limits, then hands out that rule with nulls.
 * fill_numeric_slots takes this result and the same request with its marks, and composes again
 * with the real values. The order of the slots must not change in between, because a slot's place
 * in the list decides which mark it fills. Both work on their own copy of the request, so a
 * failure halfway leaves the caller's untouched.
 */
#include "coach/reminders/authoring/missing_numbers.hpp"
#include <algorithm>
#include <cmath>
#include <set>
#include "base/core/json_fields.hpp"
#include "coach/reminders/authoring/rule_composer.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_bounds.hpp"
#include "coach/reminders/rules/rule_check.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t most_slots = 6, most_suggestions = 3;

// What the field of this condition may hold; null when it has no number there
Json slot_limits(const Json& condition, std::string_view field) {
    Json limits = number_limits_of(text_of(condition["kind"]), field);
    // A limit for the condition's metric replaces the general maximum of the field.
    if (const Json most = std::as_const(limits)["maxByMetric"][text_of(condition["metric"])]; !most.is_null())
        limits.set("max", most);
    return limits;
}

// Limits without a min or max fit nothing, so a field that the catalog has no numbers for is
// refused.
bool value_fits(const Json& value, const Json& limits) {
    const auto least = limits["min"].as_f64(), most = limits["max"].as_f64();
    return least && most && number_within(value, *least, *most) &&
           (limits["integer"].as_bool() != true || *value.as_f64() == std::floor(*value.as_f64()));
}

// Puts a number where the slot at this place of the list belongs.
bool fill_place(LocalReminderRequest& request, const Json& slot, std::size_t place, std::string_view number) {
    const std::size_t condition = slot["conditionIndex"].as_u64().value_or(request.conditions.size());
    if (condition >= request.conditions.size()) return false;
    std::string& phrase = request.conditions[condition];
    // Place 0 fills "{missing_a}", place 1 "{missing_b}"; with most_slots at 6 the last is
    // "{missing_f}". The mark must occur exactly once in its condition.
    const std::string mark = fmt::format("{{missing_{}}}", static_cast<char>('a' + place));
    const std::size_t at = phrase.find(mark);
    if (at == phrase.npos || phrase.find(mark, at + 1) != phrase.npos) return false;
    phrase.replace(at, mark.size(), number);
    return true;
}

bool has_open_place(const LocalReminderRequest& request) {
    return std::ranges::any_of(request.conditions,
                               [](const std::string& phrase) { return phrase.contains("{missing_"); });
}

std::optional<Json> composed_rule(const LocalReminderRequest& request) {
    // Composed against an empty list, just to see which rule the request makes; nothing is saved.
    auto outcome = compose_rule_change(request, Json::array(), "numeric-probe");
    auto* change = std::get_if<RuleChange>(&outcome);
    return change ? std::optional(std::move(change->rule)) : std::nullopt;
}

// Checks the shape alone, which the later unchecked reads of conditionIndex and min rely on.
// Whether unit, max and suggestions are right is for agrees() to say, once the condition is known.
bool is_slot(const Json& slot) {
    constexpr double largest = 100'000;
    const std::string_view field = text_of(slot["field"]);
    return slot.is_object() && only_keys(slot, {"conditionIndex", "field", "unit", "min", "max", "suggestions"}) &&
           slot["conditionIndex"].as_u64() && !field.empty() && field.size() <= 40 &&
           number_within(slot["min"], -largest, largest);
}

// The slot has to repeat the catalog's limits exactly. `probed` is what the composed rule holds in
// that field, so a slot that names a field where no fitting number arrived is refused.
bool agrees(const Json& slot, const Json& limits, const Json& probed) {
    const Json& suggestions = slot["suggestions"];
    return slot["unit"] == limits["unit"] && slot["min"] == limits["min"] && slot["max"] == limits["max"] &&
           suggestions.is_array() && suggestions.size() <= most_suggestions &&
           std::ranges::all_of(suggestions.items(), [&](const Json& value) { return value_fits(value, limits); }) &&
           value_fits(probed, limits);
}

std::string number_text(const Json& value, const Json& limits) {
    // Needs a value that has passed value_fits. For a whole-number field 20.0 is written as "20".
    if (limits["integer"].as_bool() == true) return std::to_string(static_cast<std::int64_t>(*value.as_f64()));
    return fmt::format("{}", *value.as_f64());
}

}

std::optional<OpenNumbers> probe_missing_slots(LocalReminderRequest request, const Json& missing) {
    const auto slots = missing.items();
    if (slots.empty() || slots.size() > most_slots) return {};
    std::set<std::pair<std::uint64_t, std::string_view>> seen;
    for (std::size_t i = 0; i < slots.size(); ++i) {
        const Json& slot = slots[i];
        // is_slot comes first, since the rest reads its fields unchecked. A min of 5 turns
        // "对面打野已经{missing_a}秒没露头" into "对面打野已经5秒没露头". The same field of a condition can't be asked
        // for twice.
        if (!is_slot(slot) || !seen.emplace(*slot["conditionIndex"].as_u64(), text_of(slot["field"])).second ||
            !fill_place(request, slot, i, fmt::format("{}", *slot["min"].as_f64())))
            return {};
    }
    const auto rule = has_open_place(request) ? std::nullopt : composed_rule(request);
    // conditionIndex is used on the rule's conditions below, so there must be as many as in the
    // request.
    if (!rule || std::as_const(*rule)["conditions"].size() != request.conditions.size()) return {};

    OpenNumbers open{*rule, Json::array()};
    for (const Json& given : slots) {
        const std::size_t place = *given["conditionIndex"].as_u64();
        const std::string_view field = text_of(given["field"]);
        const Json& condition = std::as_const(*rule)["conditions"][place];
        const Json limits = slot_limits(condition, field);
        if (!agrees(given, limits, condition[field])) return {};
        // Emptied in the copy; `rule` keeps its numbers for the slots still to be checked.
        open.rule.member("conditions").item(place).set(field, Json());
        open.slots.push(given).set("suggestions", limits["suggestions"]);
    }
    return open;
}

std::optional<LocalReminderRequest> fill_numeric_slots(LocalReminderRequest request, const OpenNumbers& open,
                                                       const Json& values) {
    const auto slots = open.slots.items();
    // With equal counts and a lookup for every slot, neither a missing nor a surplus value gets
    // through.
    if (!values.is_object() || values.size() != slots.size()) return {};
    for (std::size_t i = 0; i < slots.size(); ++i) {
        const std::uint64_t place = slots[i]["conditionIndex"].as_u64().value_or(0);
        const std::string_view field = text_of(slots[i]["field"]);
        const Json limits = slot_limits(std::as_const(open.rule)["conditions"][place], field);
        const Json& value = values[fmt::format("{}.{}", place, field)];
        if (!value_fits(value, limits) || !fill_place(request, slots[i], i, number_text(value, limits))) return {};
    }
    const auto rule = has_open_place(request) ? std::nullopt : composed_rule(request);
    if (!rule) return {};
    const Json rules = Json::array({*rule});
    // Values that fit one by one must also make a valid rule together. The filled request is
    // returned, not this rule.
    const bool is_sound = check_reminder_numeric_bounds(rules, Json::array()) && validate_reminder_rules(rules);
    return is_sound ? std::optional(std::move(request)) : std::nullopt;
}

}
