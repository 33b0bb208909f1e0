#pragma once
#include "coach/lanes/status_evidence.hpp"

namespace tarnivel::coach {

// Whether allies near the player have just lost health or are going away, from frame to frame
struct AllyParticipationTracker {};

// "ally_participation_trend_v1"; null when nothing could be told
Json track_ally_participation(AllyParticipationTracker& tracker, const TopStatusEvidence& evidence,
                              std::uint64_t now_ms);

}
