#include "coach/advice/plan_requests.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"
#include "coach/advice/mainline_memory.hpp"
#include "coach/advice/plan_request.hpp"
#include "coach/context/mainline_phase.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t between_requests_ms = 30'000;  // for the same thing

bool was_asked_lately(std::uint64_t asked_at_ms, std::uint64_t now_ms) {
    return asked_at_ms != 0 && !has_passed(asked_at_ms, now_ms, between_requests_ms);
}

// Whether a plan that rests on the recorded keystones needs to be made anew
bool has_another_keystone(const Json& recorded, const Json& live) {
    auto is_id = [](const Json& keystone) { return keystone.as_u64().has_value(); };
    if (!is_id(live["ally"]) || !is_id(live["enemy"])) return false;
    return std::ranges::any_of(std::initializer_list<const char*>{"ally", "enemy"},
                               [&](const char* side) { return is_id(recorded[side]) && recorded[side] != live[side]; });
}

}

bool PlanRequests::is_blocked(std::string_view phase, std::uint64_t now_ms) const {
    const auto until = blocked_until_ms.find(mainline_phase_key(phase));
    return until != blocked_until_ms.end() &&
           (until->second == blocked_for_good || pause_lasts(until->second, now_ms, blocked_for_ms));
}

PlanStep next_plan_step(MainlineMemory& mainline, std::string_view phase, const Json& keystones, std::uint64_t now_ms) {
    PlanRequests& requests = mainline.requests;
    if (requests.is_blocked(phase, now_ms)) return {};
    const bool is_outdated = phase == "opening" && requests.completed_phase == phase && !requests.in_flight &&
                             !mainline.keystone_changed && has_another_keystone(mainline.recorded_keystones, keystones);
    if (is_outdated) {
        mainline.keystone_changed = true;
        mainline.evidence_ready_at_ms = now_ms;
        requests.completed_phase.clear();
        requests.queued_phase.clear();
    }
    if (requests.in_flight || requests.completed_phase == phase ||
        (requests.queued_phase == phase && was_asked_lately(requests.queued_at_ms, now_ms)))
        return {PlanStep::Kind::look_for_turn};
    requests.queued_phase = phase;
    requests.queued_at_ms = now_ms;
    requests.in_flight = true;
    return {PlanStep::Kind::ask, is_outdated};
}

bool admit_turn(PlanRequests& requests, MatchTurns& turns, std::string_view phase, const std::string& turn,
                std::uint64_t now_ms) {
    if (requests.in_flight || requests.is_blocked(phase, now_ms) || requests.used_turns.contains(turn) ||
        (turns.asked_for == turn && was_asked_lately(turns.asked_at_ms, now_ms)))
        return false;
    turns.asked_for = turn;
    turns.asked_at_ms = now_ms;
    requests.in_flight = true;
    return true;
}

void settle_plan_request(PlanRequests& requests, const PlanRequest& request, bool is_successful) {
    requests.in_flight = false;
    if (!request.turn.empty()) {
        if (is_successful) requests.used_turns.insert(request.turn);
    } else if (is_successful || request.is_forced) {
        requests.completed_phase = request.plan.phase;
    }
}

}
