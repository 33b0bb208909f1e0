/*
 * Tests whether a notice made earlier still holds, by comparing it with the engine state that the
 * latest pass left. reminder_notice_refusal runs the common tests in a fixed order and returns the
 * first failure as the reason. reminder_voice_accepts adds a deadline for the start, while
 * reminder_resource_accepts falls back on looser tests when the common ones fail.
 * notice_in_teaching_window stands apart and asks only the teaching records.
 */
#include "coach/reminders/engine/notice_acceptance.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {

namespace {

// Whether what was known of a great monster, and led to the notice, still holds.
bool is_reading_current(const ReminderEngineState& state, const Json& evidence, std::uint64_t now_ms) {
    return resource_reading_current(state.resource_calls, state.last_game_time, evidence, now_ms);
}
bool is_evidence_current(const ReminderEngineState& state, const Json& evidence, std::uint64_t now_ms) {
    return now_ms < evidence["expiresAtMs"].as_u64().value_or(0) && is_reading_current(state, evidence, now_ms);
}

template <class Test>
bool every_evidence(const ReminderEngineState& state, const Json& notice, std::uint64_t now_ms, Test holds) {
    // An empty list has to be ruled out first, since all_of would be true for it.
    const auto evidence = notice["resourceEvidence"].items();
    return !evidence.empty() &&
           std::ranges::all_of(evidence, [&](const Json& each) { return holds(state, each, now_ms); });
}

// A notice that was changed on its way, or that nobody here has made, isn't spoken.
bool notice_is_known(const ReminderEngineState& state, const Json& notice) {
    const auto known = state.notice_memory.find(notice["eventKey"].as_text().value_or(""));
    // The whole notice is compared, not just its key, so its final form must have been stored with
    // remember_notice.
    return known != state.notice_memory.end() && json_values_equivalent(known->second, notice);
}

constexpr std::string_view accepted = "ok";

std::string_view refusal_of_observer(const ReminderEngineState& state, const Json& notice, std::uint64_t now_ms) {
    constexpr std::uint64_t fresh_ms = 3000;
    if (notice["gameId"].as_text() != state.game_id) return "accepts:game";
    if (notice["role"].as_text() != state.last_role) return "accepts:role";
    // The state is only as fresh as the last pass. After a pass at 40000, notices can be accepted
    // until 42999.
    return now_ms < state.last_now_ms + fresh_ms ? accepted : "accepts:observer_stale";
}

std::string_view reminder_notice_refusal(const ReminderEngineState& state, const Json& notice, std::uint64_t now_ms) {
    if (const auto refusal = refusal_of_observer(state, notice, now_ms); refusal != accepted) return refusal;
    if (now_ms >= notice["expiresAtMs"].as_u64().value_or(0)) return "accepts:expired";
    if (notice.contains("resourceEvidence") && !every_evidence(state, notice, now_ms, is_evidence_current))
        return "accepts:resource_evidence";
    if (!speech_gap_allows(state, notice, now_ms)) return "accepts:speech_limits";
    return notice_is_known(state, notice) ? accepted : "accepts:known_proof";
}

}

std::string_view reminder_voice_accepts(const ReminderEngineState& state, const Json& notice, std::uint64_t now_ms) {
    if (const auto refusal = reminder_notice_refusal(state, notice, now_ms); refusal != accepted) return refusal;
    const bool must_start = notice.contains("sourceSentence");
    // Only a notice with a sourceSentence has a latest start. A missing startBeforeMs reads as 0,
    // so such a notice is refused.
    return must_start && now_ms >= notice["startBeforeMs"].as_u64().value_or(0) ? "accepts:start_before" : accepted;
}

bool reminder_resource_accepts(const ReminderEngineState& state, const Json& notice, std::uint64_t now_ms) {
    if (reminder_notice_refusal(state, notice, now_ms) == accepted) return true;
    const auto observed = notice["observedAtMs"].as_u64();
    // The grace counts from the observation, not from the expiry: a notice observed at 100000 can
    // pass here until 114999. Expiry and speech gap no longer matter, but the match, role,
    // readings and stored copy still have to agree.
    return refusal_of_observer(state, notice, now_ms) == accepted && observed &&
           now_ms < *observed + evidence_grace_ms && every_evidence(state, notice, now_ms, is_reading_current) &&
           notice_is_known(state, notice);
}

bool notice_in_teaching_window(const ReminderEngineState& state, const Json& notice) {
    constexpr std::array<std::string_view, 3> lessons{"mid-teach-", "jungle-teach-", "opening-book-"};
    const std::string_view rule = text_of(notice["ruleId"]);
    if (std::ranges::none_of(lessons, [&](std::string_view lesson) { return rule.starts_with(lesson); })) return true;
    // The first table that knows the rule decides, so teaching_progress overrides last_match even
    // with a false. A lesson found in neither is refused.
    for (const auto* table : {&state.teaching_progress, &state.last_match})
        if (const auto found = table->find(rule); found != table->end()) return found->second;
    return false;
}

}
