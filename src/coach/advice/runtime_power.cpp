#include "coach/advice/runtime_power.hpp"
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"
#include "services/evidence/surely_seen.hpp"

namespace tarnivel::coach {

namespace {

// Null unless the lane's minions were counted well and are far from even.
Json summarize_lane_pressure(const PowerSigns& signs) {
    constexpr double least_difference = 3;
    const auto lane = role_lane_word(signs.role);
    if (!lane) return {};
    const Json& seen = signs.lane_pressure[*lane];
    const double ally = json_first_number({seen["ally_minions"], seen["ally"]}).value_or(0);
    const double enemy = json_first_number({seen["enemy_minions"], seen["enemy"]}).value_or(0);
    const double difference = seen["minion_delta"].as_f64().value_or(ally - enemy);
    const double confidence = json_first_number({seen["minion_count_confidence"], seen["confidence"]}).value_or(0);
    if (!(confidence >= evidence::surely_seen) || !(std::abs(difference) >= least_difference)) return {};

    const bool is_ahead = difference > 0;
    return Json::object({{"source", "lane_pressure_runtime_state"},
                         {"lane", *lane},
                         {"state", is_ahead ? "ahead" : "behind"},
                         {"minionCountDelta", to_tenths(difference)},
                         {"allyMinions", to_tenths(ally)},
                         {"enemyMinions", to_tenths(enemy)},
                         {"confidence", to_hundredths(confidence)},
                         {"evidence", is_ahead ? "lane_priority_ally_advantage" : "lane_priority_enemy_advantage"}});
}

bool is_clear(std::string_view state) { return one_of(state, {"ahead", "behind"}); }

struct Judgement {
    std::string_view state, source;
};
Judgement judge(std::string_view swing_to, std::string_view lane, std::string_view gold, bool is_opening) {
    constexpr std::string_view by_lane = "lane_pressure_runtime_state";
    if (is_clear(swing_to)) return {swing_to, "live_client_rolling_economy_swing"};
    if (is_opening && is_clear(lane)) return {lane, by_lane};
    if (is_clear(gold)) return {gold, "live_client_coarse_economy"};
    if (is_clear(lane)) return {lane, by_lane};
    return {"balanced", "no_clear_economy_or_lane_power_swing"};
}

Json evidence_of(std::string_view gold, std::string_view lane, std::string_view swing) {
    Json evidence = Json::array();
    if (is_clear(gold)) evidence.push("coarse_live_gold_phase_is_" + std::string(gold));
    if (is_clear(lane)) evidence.push("lane_priority_runtime_state_is_" + std::string(lane));
    if (one_of(swing, {"lead_to_deficit", "deficit_to_lead"}))
        evidence.push("large_economy_swing_from_" + std::string(swing));
    return evidence;
}

}

Json build_runtime_power_state(const PowerSigns& signs) {
    const Json lane_pressure = summarize_lane_pressure(signs);
    const std::string_view lane = text_of(lane_pressure["state"]);
    const std::string_view gold = coarse_gold_phase(signs.power_lead, "balanced");
    const std::string_view swing_to = json_first_string(signs.economy_swing, {"toState", "to_state"});
    const auto [state, source] = judge(swing_to, lane, gold, ascii_equal(trim(signs.phase), "opening"));
    return Json::object(
        {{"source", source},
         {"state", state},
         {"goldPhase", gold},
         {"goldDiff", rounded_i64(signs.power_lead)},
         {"economySwing", signs.economy_swing.is_object() ? signs.economy_swing : Json()},
         {"lanePressure", lane_pressure},
         {"healthPctSecondary", signs.health > 0 ? Json(to_hundredths(signs.health)) : Json()},
         {"evidence", evidence_of(gold, lane, json_first_string(signs.economy_swing, {"direction"}))},
         {"policy",
          "turning point requires rare economy swing, coarse economy, or lane-priority power swing; health and visual "
          "evidence are secondary only"}});
}

std::string_view coarse_gold_phase(double power_lead, std::string_view otherwise) {
    constexpr double small_lead = 2500, large_lead = 5000;
    if (std::abs(power_lead) <= small_lead) return "balanced";
    if (power_lead >= large_lead) return "ahead";
    return power_lead <= -large_lead ? "behind" : otherwise;
}

bool turning_point_candidate_stable(TurningPointCandidate& candidate, std::string_view key, std::uint64_t now_ms) {
    if (trim(key).empty()) return false;
    if (candidate.key == key) return has_passed(candidate.seen_since_ms, now_ms, turning_point_holds_ms);
    candidate = {std::string(key), now_ms};
    return false;
}

}
