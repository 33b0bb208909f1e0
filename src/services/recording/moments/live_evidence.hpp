#pragma once
#include <vector>
#include "services/recording/moments/moment_candidate.hpp"
#include "services/recording/video/playback_video.hpp"

// What was collected of a reminder while it showed, asked after the match.
namespace tarnivel::recording {

std::optional<std::uint64_t> live_evidence_game_ms(const LiveMoment& moment, const VideoClock& clock);  // its earliest

// Puts each candidate to the moment at which it was really seen or heard. Those without such a moment near theirs go.
void anchor_candidates_to_live_evidence(std::vector<MomentCandidate>& candidates, const LiveMoments& moments,
                                        const VideoClock& clock);

// 0 with pictures and sounds, 1 with sounds alone, 2 with pictures alone, 3 with neither
int live_evidence_code(const LiveMoments& moments, const LiveMomentKey& key);

// Seconds in the recording's video
struct ClipWindow {
    double start = 0, end = 0;
    double length() const { return end - start; }
    bool overlaps(double other_start, double other_end) const { return other_end > start && end > other_start; }
};

// The pictures and sounds that lie in a clip, at their places in it: {frames, images, audio}. Null when none do.
Json live_tracks_for_moment(const LiveMoment& moment, ClipWindow clip, const VideoClock& clock, const Json& segments);

}
