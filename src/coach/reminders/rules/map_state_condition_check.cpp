/*
 * Decides whether a condition about the state of the map is well formed. Kinds with optional or
 * dependent fields have a test of their own; the others are checked against their row in the
 * condition catalogue, which lists their choices and numbers. A new kind without such a test
 * therefore needs a full row there.
 */
#include <algorithm>
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_checks.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

bool absent_or_in_bounds(const Json& condition, std::string_view field) {
    return !condition.contains(field) || whole_in_bounds(condition, field);
}

bool is_valid_role_unseen(const Json& c) {
    if (c["team"].as_text() != "enemy") return false;
    if (c["mode"].as_text() == "roam") {
        const auto positions = condition_catalog()["enemy_role_unseen"]["roamPositions"].items();
        // The four fields are `kind`, `team`, `mode` and `position`, so a roam condition with
        // `seconds` is refused.
        return std::ranges::find(positions, c["position"]) != positions.end() && c.size() == 4;
    }
    // `mode` isn't among the keys allowed, so a condition with any mode other than "roam" fails
    // here.
    return one_of(c["position"], {"TOP", "MID", "ADC", "SUPPORT", "self"}) && absent_or_in_bounds(c, "seconds") &&
           only_keys(c, {"kind", "team", "position", "seconds"});
}

bool is_valid_objective_state(const Json& c) {
    // A `value` belongs to "spawn_within" alone: it is required there and refused in other states.
    return c["state"].as_text() == "spawn_within" ? whole_in_bounds(c, "value") : !c.contains("value");
}

bool has_its_numbers(const Json& c, const Json& row) {
    return std::ranges::all_of(row["numbers"].members(), [&](const Json::Member& number) {
        return number.value["integer"] == Json(true) ? whole_in_bounds(c, number.key) : number_in_bounds(c, number.key);
    });
}

}

// Fields with a choice have been looked at by then.
bool is_valid_map_state_condition(const Json& c) {
    const ConditionKind kind = condition_kind(c);
    if (nature_of(kind).family != ConditionFamily::map_state || !condition_catalog_choices(c)) return false;
    if (kind == ConditionKind::enemy_role_unseen) return is_valid_role_unseen(c);
    if (kind == ConditionKind::enemy_vitals)
        return absent_or_in_bounds(c, "value") && only_keys(c, {"kind", "position", "value"});
    if (kind == ConditionKind::objective_state) return is_valid_objective_state(c);
    if (kind == ConditionKind::lane_wave)
        return absent_or_in_bounds(c, "holdSeconds") && only_keys(c, {"kind", "lane", "state", "holdSeconds"});

    const Json& row = condition_catalog()[text_of(c["kind"])];
    if (!has_its_numbers(c, row)) return false;
    // Stored reminders may have more fields in these.
    const bool may_have_more = one_of(kind, {ConditionKind::local_count, ConditionKind::local_fight_odds,
                                             ConditionKind::enemy_sighted_area, ConditionKind::enemy_unseen_count});
    // One field is the `kind` itself. A row with two choices and one number thus asks for exactly
    // four fields, and a fifth is refused.
    return may_have_more || c.size() == 1 + row["choices"].size() + row["numbers"].size();
}

}
