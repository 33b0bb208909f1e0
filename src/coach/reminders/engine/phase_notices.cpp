/*
 * Fires the rules that wait for a phase of the client and decides which of their notices may still
 * be heard. enter_reminder_phase records a change as the pending phase, evaluate_phase_rules uses
 * it up, and the functions for the voice then work on the same engine state. The phase must
 * therefore be entered before the rules are evaluated. A notice is accepted only while the client
 * is still in the phase it was made for.
 */
#include "coach/reminders/engine/phase_notices.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/engine/capsule.hpp"
#include "coach/reminders/engine/current_rules.hpp"
#include "coach/reminders/engine/custom_notices.hpp"
#include "coach/reminders/engine/notice_acceptance.hpp"
#include "coach/reminders/engine/rule_firing.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/texts/rule_text.hpp"
#include "coach/reminders/texts/value_sources.hpp"

namespace tarnivel::coach {

namespace {

bool is_phase_condition(const Json& condition) { return condition_kind(condition) == ConditionKind::game_phase; }

// Conditions of other kinds are never true here.
bool matches_phase(const ReminderEngineState& state, const Json& rule) {
    const auto conditions = rule["conditions"].items();
    const auto holds = [&](const Json& condition) {
        // Both sides are optional, so a condition without a phase would equal an empty pending
        // phase. The loop that calls this runs only while one is pending.
        return is_phase_condition(condition) && condition["phase"].as_text() == state.pending_phase;
    };
    const auto logic = state.compiled_logic.find(text_of(rule["id"]));
    // Without compiled logic, one condition of another kind keeps the rule from matching, even
    // under "or". With logic, a clause made of phase conditions alone can still hold.
    if (logic == state.compiled_logic.end())
        return std::ranges::all_of(conditions, is_phase_condition) &&
               (rule["op"].as_text() == "and" ? std::ranges::all_of(conditions, holds)
                                              : std::ranges::any_of(conditions, holds));
    return any_clause_holds(logic->second, conditions, holds);
}

bool has_cooled_down(const ReminderEngineState& state, const Json& rule, std::uint64_t now_ms) {
    const auto last = state.last_fire_ms.find(text_of(rule["id"]));
    return last == state.last_fire_ms.end() || has_passed(last->second, now_ms, rule_cooldown_ms(rule));
}

// There is no match to speak of, only the phase.
std::optional<std::string> text_of_rule(ReminderEngineState& state, const Json& rule, bool is_english) {
    // Empty text and no text differ: an empty one still goes through rule_delivery_fields, while
    // none fires only a rule that has a light or a sound.
    if (rule["speak"].as_bool() == false) return "";
    const auto values = rule_value_sources(state, rule, LiveMatch(), match_role_named(state.last_role));
    return values ? render_custom_rule_text(rule, {}, *values, is_english) : std::nullopt;
}

}

bool is_phase_notice(const Json& notice) { return text_of(notice["schemaVersion"]) == "coach_phase_notice_v1"; }

bool enter_reminder_phase(ReminderEngineState& state, GamePhase phase, std::string_view scope_key) {
    if (state.scope_key != scope_key) {
        state = {};
        state.scope_key = scope_key;
    }
    // An unknown phase leaves current_phase alone, so in_progress, unknown, in_progress isn't
    // taken for a new beginning.
    if (phase == GamePhase::unknown) return false;
    // Rules name phases in the client's words. The first one that is seen didn't begin now.
    const std::string_view word = game_phase_label(phase);
    if (!state.current_phase.empty() && state.current_phase != word) state.pending_phase = word;
    state.current_phase = word;
    // The last match's id goes together with its delayed and remembered notices. Without an id
    // accept_phase_notice refuses everything, so an old notice can't be heard in the next draft.
    if (is_before_draft(phase) || one_of(phase, {GamePhase::champ_select, GamePhase::game_start})) {
        state.game_id.clear();
        state.delayed_deliveries.clear();
        state.notice_memory.clear();
        return false;
    }
    return phase != GamePhase::in_progress && !state.game_id.empty();
}

std::vector<Json> evaluate_phase_rules(ReminderEngineState& state, const Json& rules, std::uint64_t now_ms,
                                       bool is_english) {
    // Rules that aren't taken leave the pending phase in place for a later call.
    if (!take_reminder_rules(state, rules)) return {};
    state.last_now_ms = now_ms;
    const Firing firing{.now_ms = now_ms, .game_time = state.last_game_time.value_or(0), .is_phase = true};
    std::vector<Json> notices;
    const auto items = rules.items();
    for (std::size_t i = 0; i < items.size() && state.pending_phase; ++i) {
        const Json& rule = items[i];
        if (rule["enabled"].as_bool() != true || !has_condition(rule, {ConditionKind::game_phase}) ||
            !matches_phase(state, rule) || !has_cooled_down(state, rule, now_ms))
            continue;
        const auto text = text_of_rule(state, rule, is_english);
        // Skipped before the firing time is noted, so a rule with nothing to give doesn't start
        // its cooldown.
        if (!text && rule["light"].is_null() && rule["sound"].is_null()) continue;
        const std::string id(text_of(rule["id"]));
        state.rule_texts.insert_or_assign(id, state.rule_versions[i]);
        state.last_fire_ms.insert_or_assign(id, now_ms);
        if (text)
            rule_delivery_fields(state, rule, *text, firing, notices);
        else
            fire_custom_rule(state, rule, notice_presentation(rule), "", firing, notices);
    }
    // Cleared after the loop, so that several rules can fire on the same phase, yet only once. The
    // flush below runs even when no phase was pending, which lets delayed notices out in later
    // ticks.
    state.pending_phase.reset();
    flush_pending_custom_notices(state, rules, firing, notices);
    return notices;
}

Json phase_notices_json(const ReminderEngineState& state) {
    Json notices = Json::array();
    for (const auto& [key, notice] : state.notice_memory)
        if (is_phase_notice(notice)) notices.push(notice);
    return notices;
}

bool accept_phase_notice(const ReminderEngineState& state, const Json& notice, GamePhase phase,
                         std::string_view scope_key, std::uint64_t now_ms) {
    const std::string_view word = game_phase_label(phase);
    return !state.game_id.empty() && state.scope_key == scope_key && state.current_phase == word &&
           notice["phase"].as_text() == word && is_phase_notice(notice) &&
           notice_sentence_window(state, notice, now_ms);
}

// A notice without an event key counts as unspoken for good, since mark_notice_spoken has nothing
// to store for it.
bool phase_notice_unspoken(const ReminderEngineState& state, const Json& notice) {
    const auto key = notice["eventKey"].as_text();
    return !key || !state.spoken_event_keys.contains(*key);
}

void mark_notice_spoken(ReminderEngineState& state, const Json& notice) {
    if (const auto key = notice["eventKey"].as_text()) state.spoken_event_keys.emplace(*key);
}

void prune_to_phase_notices(ReminderEngineState& state) {
    std::erase_if(state.notice_memory, [](const auto& entry) { return !is_phase_notice(entry.second); });
}

}
