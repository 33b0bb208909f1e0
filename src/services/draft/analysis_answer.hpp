#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What the backend answers to the analysis of a draft: a recommendation that lies in one of several envelopes, or on a
// dashboard inside them.
namespace tarnivel::draft {

struct AnalysisAnswer {
    std::string source_url;  // who answered, and how complete it is
    Json envelope;           // the object in which the recommendation was found
    Json advice;             // the recommendation itself

    // The line-up coach's text for the voice; empty when there is none.
    std::string_view coach_voice() const;
};
std::optional<AnalysisAnswer> unwrap_algo_payload(Json answer);

bool algo_payload_has_content(const Json& advice);
bool has_draft_decision_lists(const Json& advice);  // whom to ban, or whom the enemy is likely to pick
std::size_t match_forecast_lane_count(const Json& advice);

// What was asked, as the result carries it.
struct AnalysisLabels {
    std::string_view request_key, role, style;
};
// What pages are shown: the advice itself, and once more as `dashboard`.
Json build_algo_result(AnalysisAnswer answer, const AnalysisLabels& labels);
std::size_t max_forecast_lane_count(const Json& result);

}
