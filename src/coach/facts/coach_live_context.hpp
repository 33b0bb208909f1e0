#pragma once
#include <optional>
#include <string>
#include "coach/context/lcu_cycle.hpp"
#include "coach/facts/sightings.hpp"

namespace tarnivel::coach {

// The lane that the player's camera looks at, and who says so
struct CameraLaneEvidence {
    std::string lane;  // "top", "mid" or "bot"
    std::string source;
    bool operator==(const CameraLaneEvidence&) const = default;
};

// All that is known of one moment of a match, for whoever thinks about it longer than a tick: reminders and questions.
struct CoachLiveContext {
    LcuCycleResult lcu_cycle;
    const LiveMatch& match() const { return lcu_cycle.match; }
    double game_time = 0;
    Json sidecar_frame;        // null without one, as the others are
    Json sidecar_observation;  // only while it can be used
    std::optional<CameraLaneEvidence> camera_evidence;
    Json lane_meta;              // both teams' lanes, who is stronger, what portraits show
    Json map_position_evidence;  // players on the minimap
    SightingsMemory sightings;   // empty in smooth mode
    Json lane_matchup_prior;
    Json flash_timers;
};

}
