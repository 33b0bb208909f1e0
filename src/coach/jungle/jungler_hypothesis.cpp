/*
 * Finds the tracking of the enemy jungler inside a live context and recasts it as a cautious input
 * for strategy. The search goes down through known containers. The builder then reads the fields
 * it needs, taking them from the current hypothesis where there is one, and adds fixed members
 * that say how the result may be used. It returns null when no tracking is found, or when the
 * tracking is unavailable and has neither side nor status.
 */
#include "coach/jungle/jungler_hypothesis.hpp"
#include "base/core/json_spellings.hpp"
#include "coach/context/status_bubble.hpp"

namespace tarnivel::coach {

namespace {

// Searches depth first: a document's own tracking is preferred to anything nested in it, and an
// earlier container in the list beats a later one, even if the later one holds its tracking less
// deep. The root has depth 0, so six levels are looked at, which bounds the recursion. The pointer
// refers into the document and is valid only as long as that is.
const Json* find_enemy_jungle_tracking(const Json& document, int depth = 0) {
    constexpr int deepest = 5;
    if (depth > deepest) return nullptr;
    if (const Json* tracking =
            first_object_field(document, {"enemyJungleTracking", "enemy_jungle_tracking", "enemyJungleTrackingState",
                                          "enemy_jungle_tracking_state"}))
        return tracking;
    for (const char* place : {"runtimeEvidence", "runtime_evidence", "jungleRuntimeEvidence", "jungle_runtime_evidence",
                              "championState", "champion_state", "cachedRuntime", "cached_runtime"})
        if (const Json* inner = document.find(place))
            if (const Json* tracking = find_enemy_jungle_tracking(*inner, depth + 1)) return tracking;
    return nullptr;
}

}

Json build_enemy_jungler_hypothesis(const Json& live_context) {
    const Json* tracking = find_enemy_jungle_tracking(live_context);
    if (!tracking) return {};
    const Json* current = first_object_field(*tracking, {"currentHypothesis", "current_hypothesis"});
    // A flat tracking without a nested hypothesis serves as its own hypothesis.
    const Json& hypothesis = current ? *current : *tracking;
    // Here a missing flag counts as available.
    const bool is_available = (*tracking)["available"].as_bool().value_or(true);
    const std::string_view side = json_first_string(hypothesis, {"projectedSide", "projected_side"}),
                           status = json_first_string(hypothesis, {"status"}),
                           precision = json_first_string(hypothesis, {"precision"});
    // Being unavailable isn't enough for null. With available false and a projected side the
    // document is still built, and it carries the false flag.
    if (!is_available && side.empty() && status.empty()) return {};
    // The hypothesis's confidence goes before that of the tracking around it. An empty precision
    // becomes "side_or_zone_only", so a reader isn't left to assume an exact place.
    return in_both_spellings(
        {{"schemaVersion", "enemy_jungle_tracking_strategy_input_v1"},
         {"available", is_available},
         {"source", json_first_string(*tracking, {"source"})},
         {"enemyChampion", json_first_string(*tracking, {"enemyChampion", "enemy_champion"})},
         {"projectedSide", text_or_null(side)},
         {"confidence", json_first_number({hypothesis["confidence"], (*tracking)["confidence"]})},
         {"confidenceLabel", text_or_null(json_first_string(hypothesis, {"confidenceLabel", "confidence_label"}))},
         {"status", text_or_null(status)},
         {"lastSightingAgeSec",
          json_first_number({hypothesis["lastSightingAgeSec"], hypothesis["last_sighting_age_sec"]})},
         {"lastSightingSide", text_or_null(json_first_string(hypothesis, {"lastSightingSide", "last_sighting_side"}))},
         {"csSinceLastSighting", json_first_integer(hypothesis, {"csSinceLastSighting", "cs_since_last_sighting"})},
         {"precision", precision.empty() ? "side_or_zone_only" : precision},
         {"claimPolicy", "prediction_not_vision_fact"},
         {"useAs", "risk_or_permission_condition_only"},
         {"doNotClaim", Json::array({"system_saw_enemy_jungler_now", "exact_hidden_position", "exact_hidden_camp_order",
                                     "current_seconds_level_viability"})}});
}

}
