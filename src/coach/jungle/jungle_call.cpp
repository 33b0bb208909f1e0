/*
 * Follows the jungler's current call from tick to tick and reports an event when a new one begins.
 * Each tick first checks that the match is still the same, reads the call from the status,
 * compares it with the previous one, marks the end of a call that has gone, and lets the gate
 * decide whether the new one is delivered or held back. What is remembered lives in
 * JungleCallState, so ticks must come in order of time. Events that pass wait in pending_event;
 * those held back are returned too, with their reason.
 */
#include "coach/jungle/jungle_call.hpp"
#include <algorithm>
#include <array>
#include "base/core/numbers.hpp"
#include "coach/jungle/jungle_call_reading.hpp"

namespace tarnivel::coach {

namespace {

using enum JungleCallKind;

bool is_one_of(JungleCallKind kind, std::initializer_list<JungleCallKind> kinds) {
    return std::ranges::find(kinds, kind) != kinds.end();
}
bool is_follow_up(JungleCallKind kind) { return is_one_of(kind, {gank_skip, ally_changed}); }
bool sends_to_lane(JungleCallKind kind) { return is_one_of(kind, {gank, countergank, rescue}); }

// Kind and target go together, so a gank and a countergank on the same lane have separate times
// and don't hold each other back through the gap.
JungleCallState::Target target_of(const JungleCall& call) { return {call.kind, jungle_call_target(call)}; }

bool is_same_call(const JungleCall& a, const JungleCall& b) {
    return a.instance == b.instance && target_of(a) == target_of(b);
}

// Whether a new call is spoken, and what is remembered of it
class DeliveryGate {
public:
    DeliveryGate(JungleCallState& state, const JungleCall& call, std::uint64_t now_ms)
        : state_(state), call_(call), now_ms_(now_ms) {}

    // The reason must be found before anything is written: seen_calls gets this very instance
    // next, which would make the call its own duplicate, and the gap check needs the end time that
    // is cleared here.
    std::optional<std::string_view> pass() {
        const auto reason = skip_reason();
        state_.seen_calls.emplace(jungle_call_target(call_), call_.kind, call_.instance);
        auto& times = state_.target_times[target_of(call_)];
        times.ended_at_ms.reset();
        // A call held back counts as seen, but leaves the delivery time, lane calls, go instances
        // and cycle counts as they were.
        if (reason) return reason;
        times.delivered_at_ms = now_ms_;
        if (!is_objective_call(call_.kind) && !is_follow_up(call_.kind) && call_.lane)
            state_.lane_calls.insert_or_assign(*call_.lane, JungleCallState::LaneCall{now_ms_, call_.instance});
        if (sends_to_lane(call_.kind)) state_.go_instances.insert(call_.instance);
        if (is_objective_call(call_.kind) && call_.cycle) ++state_.cycle_counts[*call_.cycle];
        return {};
    }

private:
    std::optional<std::string_view> skip_reason() const {
        if (state_.seen_calls.contains({jungle_call_target(call_), call_.kind, call_.instance})) return "same_instance";
        if (call_.kind == gank_almost && state_.go_instances.contains(call_.instance)) return "downgrade";
        if (is_follow_up(call_.kind) && !follows_recent_call()) return "follow_up_expired";
        if (is_objective_call(call_.kind))
            return is_cycle_full() ? std::optional("objective_cycle_limit") : std::nullopt;
        return is_too_soon() ? std::optional("same_target_gap") : std::nullopt;
    }

    bool follows_recent_call() const {
        // The limit is included: a lane call delivered at 100000 can be followed up until 120000.
        constexpr std::uint64_t longest_after_ms = 20'000;
        const auto lane = state_.lane_calls.find(call_.lane.value_or(""));
        return lane != state_.lane_calls.end() && ms_since(lane->second.at_ms, now_ms_) <= longest_after_ms;
    }

    bool is_cycle_full() const {
        const auto count = state_.cycle_counts.find(call_.cycle.value_or(""));
        // The count is shared by the objective kinds of a cycle: after one delivered objective_go,
        // an objective_almost is held back (1 >= 1), while a second objective_go passes and a
        // third doesn't. Calls without a cycle aren't limited.
        const std::uint64_t most = call_.kind == objective_almost ? 1 : 2;
        return call_.cycle && count != state_.cycle_counts.end() && count->second >= most;
    }

    bool is_too_soon() const {
        constexpr std::uint64_t since_delivery_ms = 45'000, since_end_ms = 8000;
        const auto found = state_.target_times.find(target_of(call_));
        if (found == state_.target_times.end() || !found->second.delivered_at_ms) return false;
        const auto& [delivered, ended] = found->second;
        // Both gaps must be over. After a delivery at 100000 and an end at 140000, 146000 is still
        // too soon, with 46 s since delivery but 6 s since the end; 149000 passes. A missing end
        // counts as too soon.
        return !has_passed(*delivered, now_ms_, since_delivery_ms) || !ended ||
               !has_passed(*ended, now_ms_, since_end_ms);
    }

    JungleCallState& state_;
    const JungleCall& call_;
    std::uint64_t now_ms_;
};

void follow_match(JungleCallState& state, const JungleCallMoment& moment) {
    constexpr double longest_step_back = 30;
    // A small step back is tolerated: after 600 s, 575 s keeps the state and 565 s clears it.
    const bool went_back = state.last_game_time && *state.last_game_time > moment.game_time + longest_step_back;
    if (state.role != moment.role || state.game_id != moment.game_id || went_back) reset_jungle_call_state(state);
    // Works after the reset because that keeps numbered_game and sequence. After a change of role
    // or a jump back within the same game the numbering goes on, so event ids don't repeat.
    if (state.numbered_game != moment.game_id) state.sequence = 0;
    state.numbered_game = state.game_id = moment.game_id;
    state.role = moment.role;
    state.last_game_time = moment.game_time;
}

std::string_view reason_kind_of(const JungleCall& call, const std::optional<JungleCall>& previous) {
    if (is_follow_up(call.kind)) return "follow_up";
    const bool was_almost = previous && previous->kind == gank_almost && previous->instance == call.instance;
    return was_almost && sends_to_lane(call.kind) ? "escalated" : "entered";
}

}

std::string_view jungle_call_kind_name(JungleCallKind kind) {
    // Indexed by the value of the enum, so a new kind needs its name at the same position.
    constexpr std::string_view names[] = {"gank",           "countergank", "rescue",           "objective_go",
                                          "objective_risk", "gank_almost", "self_state",       "gank_skip",
                                          "ally_changed",   "wave_short",  "objective_almost", "objective_skip"};
    return names[static_cast<std::size_t>(kind)];
}

bool is_pressing_jungle_call(std::string_view kind) {
    constexpr std::array<std::string_view, 5> pressing{"gank", "rescue", "countergank", "objective_go",
                                                       "objective_risk"};
    return std::ranges::find(pressing, kind) != pressing.end();
}

bool is_objective_call(JungleCallKind kind) {
    return is_one_of(kind, {objective_go, objective_risk, objective_almost, objective_skip});
}

std::string jungle_call_target(const JungleCall& call) {
    return (is_objective_call(call.kind) ? call.objective : call.lane).value_or("");
}

void reset_jungle_call_state(JungleCallState& state) {
    JungleCallState fresh;
    fresh.numbered_game = state.numbered_game;
    fresh.sequence = state.sequence;
    state = std::move(fresh);
}

const JungleCall* active_jungle_call(const JungleCallState& state, std::uint64_t now_ms) {
    const auto& call = state.active_call;
    // The start is included and the end is not: a call from 5000 to 9000 holds at 8999 and is gone
    // at 9000. The pointer leads into state, so don't keep it past a change of active_call.
    return call && call->observed_at_ms <= now_ms && now_ms < call->expires_at_ms ? &*call : nullptr;
}

bool match_jungle_call_event(const JungleCallState& state, const Json& call, std::uint64_t now_ms) {
    const JungleCall* active = active_jungle_call(state, now_ms);
    return active && call["call"].as_text() == jungle_call_kind_name(active->kind) &&
           call["lane"] == Json(active->lane) && call["objective"] == Json(active->objective) &&
           call["instance"].as_text() == active->instance;
}

std::optional<JungleCallEvent> evaluate_jungle_call(JungleCallState& state, const JungleCallMoment& moment,
                                                    const Json& status) {
    follow_match(state, moment);
    auto call = read_jungle_call(moment, status);
    // A gank that is called off is the one that was called.
    if (call && is_follow_up(call->kind))
        if (const auto lane = state.lane_calls.find(call->lane.value_or("")); lane != state.lane_calls.end())
            call->instance = lane->second.instance;

    // The newest reading replaces the old one even if the call goes on, so its expiry and reason
    // stay current.
    const auto previous = std::exchange(state.active_call, call);
    const bool goes_on = previous && call && is_same_call(*previous, *call);
    if (previous && !goes_on) {
        auto& ended = state.target_times[target_of(*previous)].ended_at_ms;
        // Set before the gate runs, so a new instance that directly follows a delivered lane call
        // of the same kind and lane finds no gap since the end and is held back.
        if (!ended) ended = moment.now_ms;
    }
    // A call that goes on doesn't reach the gate again, so one held back at its start stays held
    // back while it lasts.
    if (!call || goes_on) return {};

    const auto skip_reason = DeliveryGate(state, *call, moment.now_ms).pass();
    // The fields are filled in order, and reason_kind must read the call before it is moved. Calls
    // held back take a number too: the third event of game 12 is 12:3.
    JungleCallEvent event{.reason_kind = std::string(reason_kind_of(*call, previous)),
                          .call = std::move(*call),
                          .call_event_id = fmt::format(
                              "{}:{}", moment.game_id ? std::to_string(*moment.game_id) : "unknown", ++state.sequence),
                          .skip_reason = skip_reason};
    if (!event.skip_reason) state.pending_event = event;
    return event;
}

}
