#pragma once
#include "coach/lanes/lane_news.hpp"
#include "coach/lanes/lane_opportunity.hpp"

// The status of a top laner
namespace tarnivel::coach {

// An action is recommended only once several frames in a row have led to the same decision.
class DecisionHold {
public:
    bool is_steady(std::string decision, const TopStatusEvidence& evidence);
    void clear(std::uint64_t observed_at_ms) { *this = {}, last_observed_at_ms_ = observed_at_ms; }

private:
    std::string decision_, frame_id_;
    std::uint64_t since_ms_ = 0, last_observed_at_ms_ = 0;
    int frames_ = 0;  // that were newer than the one before
};

// What the evaluator remembers from tick to tick
struct TopStatusState {
    FrameSequence frames;
    OwnChanges own_changes;
    OpponentEquipmentState opponent_equipment;
    DecisionHold hold;
};

// Null when there is nothing to say.
Json evaluate_top_status(TopStatusState& state, const RoleView& view, const LaneOpportunity& opportunity,
                         const Json& lane_trade);

}
