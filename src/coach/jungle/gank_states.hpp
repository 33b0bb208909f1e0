#pragma once
#include <optional>
#include "coach/jungle/gank_window.hpp"

namespace tarnivel::coach {

// What the jungler is told of a lane where he could come: to go there, to look first, or to leave it alone. None while
// it is worth no word. The document holds the enemy jungler's tracking.
std::optional<GankCandidate> gank_rescue_state_keys(const LaneWindowRecord& window, const LaneGankEvidence& lane,
                                                    const Json& champions, const JunglePlanLaneBias& plan);

GankCandidate gank_window_skip_state(std::string_view lane);

}
