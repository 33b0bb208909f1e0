/*
 * Turns a strategic trigger and the status decision behind it into two JSON records. The first
 * condenses the resource decision, the lanes and the team's state into objective evidence. The
 * second takes that evidence as an input, so it has to be built first, and nests it with lane
 * evidence and a hypothesis on the enemy jungler. Lookups accept camelCase and snake_case names,
 * since the inputs may use either. Both records end up with a list of claims that must not be made
 * from them.
 */
#include "coach/jungle/strategic_context.hpp"
#include <algorithm>
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::coach {

namespace {

// From the trigger's key
struct TargetObjective {
    // Stays "unknown", with no time, when the trigger's key doesn't end in a readable number.
    std::string_view key = "unknown";
    std::optional<double> seconds_left;
};

// Reads the key from its end: the number after the last colon is the game time when the objective
// is due, and the part before it is the name. With "strategic:baron:1200" at game time 1150 this
// gives "baron" and 50 seconds. The prefix is optional.
TargetObjective target_objective(const StrategicTrigger& trigger) {
    constexpr std::string_view prefix = "strategic:";
    std::string_view id = trigger.key;
    if (id.starts_with(prefix)) id.remove_prefix(prefix.size());
    const std::size_t colon = id.rfind(':');
    const auto due = colon == id.npos ? std::nullopt : parse_f64(id.substr(colon + 1));
    if (!due) return {};
    const std::string_view before = id.substr(0, colon);
    // Without a second colon rfind gives npos, and npos + 1 wraps to 0, so the whole rest becomes
    // the name. A due time that has passed gives 0 seconds, not a negative number.
    return {before.substr(before.rfind(':') + 1), to_tenths(std::max(*due - trigger.game_time, 0.0))};
}

const Json& evidence_of(const Json& status_decision) {
    return first_present_key(status_decision, {"evidence", "condition_evidence"});
}

// Tone, label, short text and state key come from the status; the decision and the user's action
// come from the resource decision.
Json status_summary(const Json& status, const Json& resource) {
    return Json::object({{"tone", json_first_string(status, {"tone"})},
                         {"label", json_first_string(status, {"label"})},
                         {"short", json_first_string(status, {"short"})},
                         {"stateKey", json_first_string(status, {"stateKey", "state_key"})},
                         {"decision", json_first_string(resource, {"decision"})},
                         {"userAction", json_first_string(resource, {"userAction", "user_action"})}});
}

// Takes the first pointer that isn't null, so the order of the list is the order of preference.
// The fallback is static because the caller keeps a reference to it after the return.
const Json& first_of(std::initializer_list<const Json*> found) {
    static const Json none;
    for (const Json* each : found)
        if (each) return *each;
    return none;
}

}

Json build_objective_strategic_evidence(const StrategicTrigger& trigger, const ObjectiveStrategyInputs& inputs) {
    const Json& evidence = evidence_of(inputs.status_decision);
    const Json& resource = first_present_key(evidence, {"resourceDecision", "resource_decision"});
    const TargetObjective objective = target_objective(trigger);
    // The power stated in the resource decision goes before that of the policy context.
    const Json& power = first_of({first_member(resource, {"teamPower", "team_power"}),
                                  first_member(inputs.policy_context, {"teamPowerContext", "team_power_context"})});

    Json record = in_both_spellings(
        {{"objectiveKey", objective.key},
         {"objectiveLabel", trigger.target},
         {"etaSeconds", objective.seconds_left},
         {"resourceDecision", resource},
         {"resourceDecisionTreePackage",
          first_present_key(resource, {"jungleResourceDecisionTreePackage", "jungle_resource_decision_tree_package"})},
         {"objectiveLanes", first_present_key(evidence, {"objectiveLanes", "objective_lanes"})},
         {"suppressedCandidates", first_present_key(evidence, {"suppressedCandidates", "suppressed_candidates"})},
         {"teamPowerContext", power},
         {"junglePower", first_present_key(resource, {"junglePower", "jungle_power"})},
         {"objectiveState", inputs.objective_state},
         {"teamState", inputs.team_state},
         {"allowedStrategicModes",
          Json::array({"control_objective", "verify_conditions", "drop_and_trade", "hold_entry_force_response"})}});
    // These fields are set after the two spellings were made, so they exist just as they are
    // written here.
    record.set("schema_version", "objective_strategic_evidence_v1");
    record.set("source", "status_light_resource_decision_compact");
    // An objective strategy node counts as available even without a resource decision; other nodes
    // need one that is an object.
    record.set("available", trigger.node_kind == "objective_strategy" || resource.is_object());
    record.set("statusSummary", status_summary(inputs.status_decision, resource));
    record.set("doNotClaim", Json::array({"current_seconds_level_viability", "start_objective_now", "enemy_flash_down",
                                          "exact_enemy_jungle_position", "exact_health_from_soft_model"}));
    return record;
}

// The resource decision is read from the objective evidence, not again from the status decision,
// so this record agrees with the one built before. The lane, the checks and the status texts still
// come from the status decision.
Json compose_jungle_strategic_context(const StrategicTrigger& trigger, const Json& status_decision,
                                      const Json& objective_evidence, const Json& enemy_jungler_hypothesis) {
    const Json& evidence = evidence_of(status_decision);
    const Json& resource = first_present_key(objective_evidence, {"resourceDecision", "resource_decision"});
    const Json& package = first_of(
        {first_member(objective_evidence, {"resourceDecisionTreePackage", "resource_decision_tree_package"}),
         first_member(resource, {"jungleResourceDecisionTreePackage", "jungle_resource_decision_tree_package"})});
    // The status evidence is asked first, then the resource decision, then its package. The result
    // goes into both the lane part and the objective part, so the two can't offer different
    // fallbacks.
    const Json& fallbacks = first_of({first_member(evidence, {"fallbackOptions", "fallback_options"}),
                                      first_member(resource, {"fallbackOptions", "fallback_options"}),
                                      first_member(package, {"fallback_options", "fallbackOptions"})});
    const std::string_view lane = json_first_string(evidence, {"lane", "targetLane", "target_lane"});
    const auto of_objective = [&](Keys names) { return first_present_key(objective_evidence, names); };

    // A lane that wasn't found is written as null, so that a reader can tell it from a named lane.
    Json levels = in_both_spellings({{"candidateLane", lane.empty() ? Json() : Json(lane)},
                                     {"statusLabel", json_first_string(status_decision, {"label"})},
                                     {"statusShort", json_first_string(status_decision, {"short"})}});
    levels.set("stable_evidence", first_present_key(evidence, {"stableEvidence", "stable_evidence"}));
    levels.set("missing_checks", first_present_key(evidence, {"missingEvidence", "missing_evidence"}));
    levels.set("risk_checks", first_present_key(evidence, {"riskReasons", "risk_reasons"}));
    levels.set("fallback_options", fallbacks);
    // Tells the reader how far the evidence reaches: it may point to a direction, while whether
    // something is viable right now is left to the status light or the rules.
    levels.set("policy", "decision_direction_allowed; status_light_or_rules_own_current_viability");

    Json objective =
        Json::object({{"eta_seconds", of_objective({"etaSeconds", "eta_seconds"})},
                      {"status_summary", of_objective({"statusSummary", "status_summary"})},
                      {"resource_decision", resource},
                      {"resource_decision_tree_package", package},
                      {"objective_lanes", of_objective({"objectiveLanes", "objective_lanes"})},
                      {"suppressed_candidates", of_objective({"suppressedCandidates", "suppressed_candidates"})},
                      {"fallback_options", fallbacks}});
    // The trigger's target stands in when the evidence has no objective key. The name "unknown"
    // from target_objective is a key like others and is kept.
    set_both(objective, "targetObjective", "target_objective",
             present_or(objective_evidence, {"objectiveKey", "objective_key"}, trigger.target));

    Json context = in_both_spellings({{"schemaVersion", "jungle_strategic_context_v1"},
                                      {"nodeKind", trigger.node_kind},
                                      {"timeHorizonSec", trigger.time_horizon_sec},
                                      {"videoRouteKeys", trigger.video_knowledge_routes},
                                      {"enemyJungleTracking", enemy_jungler_hypothesis}});
    context.set("trigger", trigger.trigger);
    set_both(context, "strong6Gate", "strong6_gate", trigger.strong6_gate);
    // Both parts are moved into the context here, so nothing may be added to them after this.
    context.set("level6_context", std::move(levels));
    context.set("objective_context", std::move(objective));
    context.set("camp_cycle_context",
                Json::object({{"policy", "mention camp-cycle fallback when gank/resource evidence is incomplete"}}));
    context.set("do_not_claim",
                Json::array({"stable_kill", "guaranteed_kill", "exact_hidden_enemy_jungle_position",
                             "enemy_no_flash_without_source", "status_light_current_viability_from_ai_only"}));
    return context;
}

}
