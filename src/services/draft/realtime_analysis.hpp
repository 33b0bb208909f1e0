#pragma once
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "services/backend/service.hpp"
#include "services/draft/analysis_answer.hpp"

namespace tarnivel::draft {

struct AnalysisQuestion {
    const Json& body;  // build_draft_request_body
    bool in_match = false;
};

// Asks the service until somebody gives a usable answer: one with forecasts for the lanes, else the first one without;
// at last the older analysis. What failed is added to the attempts.
std::optional<AnalysisAnswer> request_realtime_analysis(const Scope& scope, backend::Service& service,
                                                        const AnalysisQuestion& question, Json& attempts);

// An answer to "which champion first": it counts without forecasts, and even without a single pick.
bool is_complete_first_pick_answer(const Json& advice, const Json& body);

}
