#pragma once
#include "coach/jungle/objectives/resource_status.hpp"

namespace tarnivel::coach {

// The status that a note explains
struct ObjectiveNoteContext {
    std::string_view objective_key, objective_label;
    double game_time = 0;
    std::string_view phase;  // "opening", "mid" or "late"
    std::string_view priority_key, candidate_type, verification_outcome;
    const Json& suppressed;
    const Json& previous_status;
    const Json& review;  // of the same decision: jungle_resource_review
};
// "coach_note_v1"
Json evaluate_objective_resource_status(const JungleResourceDecision& decision, const ObjectiveLaneCoverage& lanes,
                                        const ObjectiveNoteContext& context);

}
