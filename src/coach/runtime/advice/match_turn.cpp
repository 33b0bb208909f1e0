/*
 * Compares how the match stands with what the plan expected, and asks for a new plan when the two
 * part ways. The present power is worked out first, then the deviation from the policy and plan
 * that the bridge holds. Its direction becomes part of a key, which has to prove stable and be
 * admitted before a request starts. The memory for this lies in the live state's turns and lasts
 * from one call to the next.
 */
#include "coach/runtime/advice/match_turn.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/game/payload_compaction.hpp"
#include "coach/advice/expected_power.hpp"
#include "coach/advice/mainline_payload.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/jungle/jungle_status.hpp"
#include "coach/runtime/advice/mainline_stage.hpp"
#include "services/bridge/coach_documents.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

Json power_now(CoachRuntime& coach, const TickView& tick, std::string_view phase) {
    const double lead = team_power_diff(tick.match);
    // Works on the economy memory shared between calls, hence the lock. Calling this more often
    // than once a tick would hand it the same moment again.
    const Json swing = observe_economy(coach.live.lock()->tick.turns.economy, {tick.game_time, lead});
    const Json lanes = current_ostrel_frame(coach.services);
    // Health that isn't a number goes into the power state as 0.
    const Json health = self_resource_frame(tick.match)["healthPct"];
    return build_runtime_power_state({.role = tick.role,
                                      .phase = phase,
                                      .power_lead = lead,
                                      .lane_pressure = lanes,
                                      .health = health.as_f64().value_or(0),
                                      .economy_swing = swing});
}

// Policy and plan are read anew in each call, so the match is held against the plan that is
// current now.
Json find_deviation(const CoachServices& services, const TickView& tick, const Json& power) {
    const Json policy = compact_payload_value(bridge::live_policy_context(services.bridge));
    const bridge::MatchPlan plan = bridge::current_match_plan(services.bridge);
    return detect_expectation_deviation({.role = tick.role,
                                         .game_time = tick.game_time,
                                         .power = power,
                                         .live_policy_context = policy,
                                         .coach_plan = plan.coach_plan,
                                         .coach_session_profile = plan.session_profile});
}

}

void look_for_turn(CoachRuntime& coach, const TickView& tick, std::string_view phase, std::uint64_t session) {
    const Json deviation = find_deviation(coach.services, tick, power_now(coach, tick, phase));
    const std::string_view direction = text_of(deviation["deviationDirection"]);
    // No direction means no deviation worth a plan.
    if (direction.empty()) return;
    // Role, phase and direction are all in the key, so a change in one of them makes it a
    // different turn.
    std::string turn = fmt::format("turning_point_mainline:{}:{}:{}", tick.role, phase, direction);
    {
        const auto state = coach.live.lock();
        MatchTurns& turns = state->tick.turns;
        // Stability is tested first, so a turn that hasn't lasted yet doesn't reach admission.
        // Both tests run under one lock; the block then releases it, because mainline_payload
        // locks again.
        if (!turning_point_candidate_stable(turns.candidate, turn, tick.now_ms) ||
            !admit_turn(state->tick.mainline.requests, turns, phase, turn, tick.now_ms))
            return;
    }
    log::info(target, "turning point mainline update request queued",
              {{"phase", phase},
               {"role", match_role_label(tick.role)},
               {"direction", direction},
               {"game_time", tick.game_time}});
    Json payload = mainline_payload(coach, tick, phase);
    tell_of_turning_point(payload, tick, phase, deviation);
    // The turn's key goes along with the request, and run_plan_request uses it to log a failure as
    // that of a turning point.
    start_plan_request(coach,
                       {.plan = {std::string(phase), std::string(match_role_label(tick.role)), tick.game_time, session},
                        .turn = std::move(turn)},
                       std::move(payload));
}

}
