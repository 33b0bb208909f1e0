#pragma once
#include <deque>
#include <string>
#include <vector>
#include "coach/lanes/status_evidence.hpp"

namespace tarnivel::coach {

struct ParticipationSample {
    std::uint64_t observed_at_ms = 0;
    std::string source_frame_id;
    std::vector<TeammateState> allies;
    std::vector<std::string> sources;
};

// Whether allies near the player have just lost health or are going away, from frame to frame
struct AllyParticipationTracker {
    std::string identity;  // of the match that the frames are from
    std::deque<ParticipationSample> history;
    Json memo;  // the last record; null when there is none
    std::uint64_t last_call_ms = 0;
};

// "ally_participation_trend_v1"
Json track_ally_participation(AllyParticipationTracker& tracker, const TopStatusEvidence& evidence,
                              std::uint64_t now_ms);

}
