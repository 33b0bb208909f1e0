#pragma once
#include <vector>
#include "coach/jungle/gank_window.hpp"

// A jungler is shown one thing at a time: a gank, that the last one has become pointless, or a great monster.
namespace tarnivel::coach {

// "countergank_window", "low_hp_rescue_window", …; the window is none where the status stands alone.
std::string_view gank_window_kind(const GankCandidate& gank, const LaneWindowRecord* window);
// Why the status tells to leave the lane alone; empty when it doesn't. No lane evidence is a reason too.
std::string_view gank_skip_reason(const GankCandidate& gank, const LaneGankEvidence* lane);

// A gank that was called a moment ago and can't succeed any more
struct GankClosure {
    GankCandidate status;
    std::string_view reason;
};
std::optional<GankClosure> recent_gank_closure(const StatusLightEntry* last_gank, const LaneGanks& lanes,
                                               std::uint64_t now_ms);

struct GankOffer {
    GankCandidate status;
    std::string_view kind;     // empty counts as "gank_window"
    std::string_view reason;   // to skip it
    bool is_verified = false;  // the camera is on the lane
};
struct GankDisplayCandidate {
    GankCandidate status;
    std::string_view candidate_type, reason;
    std::uint64_t hold_ms = 0;
};
struct GankCandidateSelection {
    GankDisplayCandidate selected;
    std::vector<Json> suppressed;  // the others, with what was against them
};
std::optional<GankCandidateSelection> select_gank_display_candidate(const std::optional<GankOffer>& gank,
                                                                    const std::optional<GankClosure>& closure,
                                                                    const std::optional<GankCandidate>& objective);

}
