/*
 * Keeps what the engine derives from the rules in step with them. `take_reminder_rules` compares
 * the rules with its snapshot and, on a change, clears the derived data, validates and compiles
 * anew. Memory of earlier fires is kept apart from this: it goes only for ids that are no longer
 * there, so editing one rule doesn't wipe the history of the others here.
 */
#include "coach/reminders/engine/current_rules.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/conditions/lane_wave.hpp"
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/rules/rule_check.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach::coach_notices"};

void compile_rules(ReminderEngineState& state, const Json& rules) {
    for (const Json& rule : rules.items()) {
        state.rule_versions.push_back(rule.to_text());
        // Only a rule with logic of its own gets an entry; no entry leaves the joining to its
        // `op`.
        if (auto logic = check_condition_logic(rule); logic && *logic)
            state.compiled_logic.insert_or_assign(std::string(text_of(rule["id"])), std::move(**logic));
        // Disabled rules keep their version and logic above, but must not make the engine ask for
        // readings.
        if (rule["enabled"].as_bool() != true) continue;
        for (const Json& condition : rule["conditions"].items()) {
            state.asked_kinds.insert(condition_kind(condition));
            state.asks_lane_priority |= is_priority_lane_wave_condition(condition);
        }
    }
}

void forget_missing_rules(ReminderEngineState& state, const Json& rules) {
    std::set<std::string_view> ids;
    for (const Json& rule : rules.items()) ids.insert(text_of(rule["id"]));
    const auto forget_in = [&](auto& memory) {
        std::erase_if(memory, [&](const auto& entry) { return !ids.contains(entry.first); });
    };
    forget_in(state.rule_texts);
    forget_in(state.last_fire_ms);
    forget_in(state.last_fire_side);
    forget_in(state.last_match);
    forget_in(state.teaching_progress);
    forget_in(state.last_speech);
}

}

bool take_reminder_rules(ReminderEngineState& state, const Json& rules) {
    // Unchanged rules return the earlier verdict, so refused ones aren't validated and logged
    // again on each call.
    if (state.rules_snapshot == rules) return state.rules_valid;
    state.rules_snapshot = rules;
    state.role_key.reset();
    state.compiled_logic.clear();
    state.rule_versions.clear();
    state.asked_kinds.clear();
    state.asks_lane_priority = false;
    const auto checked = validate_reminder_rules(rules);
    state.rules_valid = rules.is_array() && checked;
    if (rules.is_array() && !checked) log::warn(target, "reminder rules refused", {{"error", checked.error().text()}});
    // By now the derived data is empty, while the memory by rule id is untouched and still serves
    // once well-formed rules arrive.
    if (!state.rules_valid) return false;
    compile_rules(state, rules);
    reconcile_rule_state(state, rules);
    forget_missing_rules(state, rules);
    return true;
}

}
