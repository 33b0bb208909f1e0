/*
 * Declares the step that writes a chosen jungler status as JSON, with the parts it needs beside
 * the grounds.
 */
#pragma once
#include "coach/context/status_copy.hpp"
#include "coach/jungle/gank_selection.hpp"
#include "coach/jungle/jungle_note.hpp"

namespace tarnivel::coach {

inline constexpr std::string_view jungle_status_source = "native_jungle_status";

Json jungle_gank_window_json(const LaneWindowRecord& window);

// All that a jungler's status tells besides its grounds
struct JungleStatusParts {
    // What the reference members point to must outlive the call; objective_lanes and coach_note
    // are owned and get moved out.
    const GankDisplayCandidate& selected;
    const StatusCopy& copy;
    const LaneGanks& lanes;
    const JunglePlanLaneBias& plan;
    const Json& own_health;
    bool pending_only_vetoes_left = false;
    Json objective_lanes, coach_note;
};
Json build_jungle_status_payload(JungleStatusGrounds grounds, JungleStatusParts parts);

}
