#pragma once
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include "base/core/json.hpp"

// The chances of winning, estimated from what the game tells, and what has changed them.
namespace tarnivel::coach {

struct MatchStateValueState {};
// "match_state_value_sample_v1"; null without one
Json evaluate_match_state_value(const Json& snapshot, MatchStateValueState& state);

// What happened within a few moments, and how far it moved the chances
struct MatchValueSummary {
    std::string text;
    double game_time = 0;
    double before_p = 0, after_p = 0;
    std::int32_t delta = 0;  // in percentage points
    bool operator==(const MatchValueSummary&) const = default;
};
Json match_value_summary_json(const MatchValueSummary& summary);

struct MatchValueSample {
    bool usable = false;
    double p = 0;  // from 0 to 1
    double game_time = 0;
    std::uint64_t wall_ms = 0;
};

struct MatchValueDisplayState {
    std::deque<MatchValueSample> history;  // oldest first
    std::optional<MatchValueSummary> summary;
    std::optional<MatchValueSummary> shown;  // set by whoever has shown it
};
// Takes in the sample that was made from this snapshot.
void match_value_display_payload(MatchValueDisplayState& state, const Json& snapshot, const Json& sample,
                                 std::uint64_t now_ms);

}
