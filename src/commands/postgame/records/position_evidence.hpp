#pragma once
#include "commands/postgame/records/match_recordings.hpp"

namespace tarnivel::commands {

// Takes the payload's list of results that were read from the match's videos, and adds where everybody was to its
// timeline: "positionCandidatesV1", or the reason why not. What was recorded never comes into another player's review.
// Only a deep review reads what the game itself told.
void attach_position_candidates(Json& payload, const MatchRecordings& recordings, bool is_deep);

}
