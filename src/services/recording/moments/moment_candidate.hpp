#pragma once
#include <iosfwd>
#include <optional>
#include <string>
#include <vector>
#include "services/recording/moments/live_moments.hpp"
#include "services/recording/moments/moment_record.hpp"

namespace tarnivel::recording {

// A reminder of a match that is over, which may become a moment
struct MomentCandidate {
    LiveMomentKey key;
    std::optional<std::string> clip_target;  // what it warned of: a lane, or an enemy's position
    std::optional<HighlightOutcome> outcome;
    std::string kind = "other";
    std::uint64_t at = 0;  // of the game, in milliseconds
    bool played = false;   // its sound was heard
    bool from_review = false;
};

// The reminders that reached the player, out of the recording's decision events. The most telling come first.
std::vector<MomentCandidate> gather_moment_candidates(std::istream& events, std::int64_t game_id,
                                                      std::string_view session, const LiveMoments& moments);

}
