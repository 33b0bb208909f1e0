/*
 * Decides when a call of the jungler may be said, and lets one follow-up wait for its turn.
 * JungleCallPacing carries the state between calls: record_spoken_jungle_call writes down what was
 * said and when, and the gate and the queue judge the next call by that. A follow-up set aside by
 * queue_jungle_follow_up is handed out once by poll_jungle_follow_up. Neither the gate nor the
 * poll records a call as spoken, so that has to be done separately.
 */
#include "coach/reminders/engine/jungle_call_pacing.hpp"
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/jungle/jungle_call.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t short_gap_ms = 3000, long_gap_ms = 8000, instance_lasts_ms = 20'000;

bool is_primary(const Json& call) { return is_pressing_jungle_call(text_of(call["call"])); }
bool is_follow_up(const Json& call) { return one_of(call["call"], {"ally_changed", "gank_skip"}); }
bool opens_instance(const Json& call) {
    return one_of(call["call"], {"gank", "rescue", "self_state", "wave_short", "countergank", "gank_almost"}) &&
           one_of(call["lane"], {"top", "mid", "bot"}) && !text_of(call["instance"]).empty();
}

// A follow-up speaks of a call that the player has heard a moment ago.
bool has_said_instance(const JungleCallPacing& pacing, const Json& call, std::uint64_t now_ms) {
    // A situation spoken of at 50000 can be followed up until 70000. Testing the order of the
    // times first keeps the unsigned difference from wrapping.
    const auto& last = pacing.last_instance;
    return last && call["lane"].as_text() == last->lane && call["instance"].as_text() == last->name &&
           now_ms >= last->spoken_at_ms && now_ms - last->spoken_at_ms <= instance_lasts_ms;
}

bool is_same_call(const Json& a, const Json& b) {
    return a["call"] == b["call"] && a["lane"] == b["lane"] && a["objective"] == b["objective"] &&
           a["instance"] == b["instance"];
}

}

std::optional<std::string_view> jungle_call_gate(const JungleCallPacing& pacing, const Json& call, std::uint64_t now_ms,
                                                 double game_time) {
    const auto id = call["eventId"].as_text();
    if (!id) return "missing_event_id";
    if (pacing.spoken.contains(*id)) return "jungle_call_lower_priority";
    if (!std::isfinite(game_time) || game_time < 0) return "jungle_call_clock_unavailable";
    if (is_follow_up(call) && !has_said_instance(pacing, call, now_ms)) return "jungle_call_follow_up_unsaid";
    if (!pacing.last_was_primary) return {};
    // Short gaps are for follow-ups, and for a primary call after one that wasn't. After a primary
    // call at 100000, a follow-up has to wait for 3000 ms to pass, another primary call for 8000.
    const bool needs_long_gap = !is_follow_up(call) && (!is_primary(call) || *pacing.last_was_primary);
    if (has_passed(pacing.last_spoken_at_ms, now_ms, needs_long_gap ? long_gap_ms : short_gap_ms)) return {};
    return "jungle_call_spacing";
}

bool queue_jungle_follow_up(JungleCallPacing& pacing, const Json& call, std::string_view rule_id) {
    // An event that is already waiting keeps its due time; a different follow-up takes its place.
    const bool is_waiting = pacing.follow_up && pacing.follow_up->call["eventId"] == call["eventId"];
    if (!is_follow_up(call) || is_waiting || !pacing.last_was_primary) return false;
    pacing.follow_up = {call, std::string(rule_id), pacing.last_spoken_at_ms + short_gap_ms};
    return true;
}

std::optional<DueFollowUp> poll_jungle_follow_up(JungleCallPacing& pacing, const Json& current_call,
                                                 std::uint64_t now_ms) {
    if (!pacing.follow_up) return {};
    const Json& call = pacing.follow_up->call;
    // Compared by content, not by event id, so the same call under a new id stays current. A
    // missing expiry reads as 0 and makes the call stale.
    const bool is_current = current_call.is_object() && is_same_call(call, current_call) &&
                            now_ms < call["expiresAtMs"].as_u64().value_or(0);
    // Only a current call waits for its time; a stale one is handed out at once, which frees the
    // place.
    if (is_current && now_ms < pacing.follow_up->due_at_ms) return {};
    return DueFollowUp{*std::exchange(pacing.follow_up, std::nullopt), !is_current};
}

void record_spoken_jungle_call(JungleCallPacing& pacing, const Json& call, std::uint64_t now_ms) {
    const auto id = call["eventId"].as_text();
    if (!id) return;
    pacing.spoken.emplace(*id);
    // Other calls leave the last situation as it is, so it can still be followed up after them.
    if (opens_instance(call))
        pacing.last_instance = {std::string(text_of(call["lane"])), std::string(text_of(call["instance"])), now_ms};
    pacing.last_spoken_at_ms = now_ms;
    pacing.last_was_primary = is_primary(call);
}

}
