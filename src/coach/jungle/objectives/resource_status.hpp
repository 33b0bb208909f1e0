#pragma once
#include "coach/context/status_copy.hpp"
#include "coach/jungle/objectives/resource_decision.hpp"

namespace tarnivel::coach {

// How a verdict is shown
struct ObjectiveVerdictStyle {
    std::string_view tone;  // "danger", "go", "stable" or "prepare"
    std::string_view state_key, urgency, decision, confidence_mode;
    std::int64_t priority = 0;
};

// What the jungler is told of the next great monster
struct JungleResourceDecision {
    ObjectiveResourceDecision grounds;
    ObjectiveVerdictStyle style;
    std::string_view copy_key;  // empty when there is nothing to say
    std::optional<StatusCopy> copy;
    std::string label, short_text;
    std::vector<std::string_view> review_questions, fallback_options;
    Json package;  // "jungle_resource_decision_tree_package_v1": why, for those who explain it
};
JungleResourceDecision evaluate_jungle_resources(const ObjectiveView& view, const ObjectiveLaneCoverage& lanes);

Json jungle_resource_review(const JungleResourceDecision& decision);

}
