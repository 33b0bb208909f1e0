/*
 * Searches a document depth first for the lane matrix, trying the likely members before the others
 * and list elements last. The result points into the document, so it is valid only as long as that
 * stays alive and unchanged.
 */
#include "coach/context/lane_candidate_matrix.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

namespace {
// Where it usually is; the earlier places count first.
const Words usual_places = {"lane_candidate_matrix",
                            "laneCandidateMatrix",
                            "opening_lane_candidate_matrix",
                            "openingLaneCandidateMatrix",
                            "gank_countergank_decision_layer",
                            "gankCountergankDecisionLayer",
                            "jungle_opening_plan",
                            "jungleOpeningPlan",
                            "opening_lane_guide",
                            "openingLaneGuide",
                            "coach_plan_package",
                            "coachPlanPackage",
                            "runtime_context_pack",
                            "runtimeContextPack"};
}

const Json* lane_candidate_matrix(const Json& document) {
    const Json* schema = first_member(document, {"schema_version", "schemaVersion"});
    if (schema && schema->as_text() == "jungle_lane_candidate_matrix_v1") return &document;
    // Each step down starts with these places again, so a matrix in a guide inside a plan package
    // is found early. A deep match here wins over a shallower one under another key.
    for (std::string_view place : usual_places)
        if (const Json* section = document.find(place))
            if (const Json* found = lane_candidate_matrix(*section)) return found;
    // The usual places have been searched to the bottom by now, and a second walk would find
    // nothing.
    for (const auto& [key, section] : document.members())
        if (!one_of(key, usual_places))
            if (const Json* found = lane_candidate_matrix(section)) return found;
    for (const Json& element : document.items())
        if (const Json* found = lane_candidate_matrix(element)) return found;
    return nullptr;
}

}
