#pragma once
#include <string>
#include <vector>
#include "services/recording/montage/match_playback.hpp"
#include "services/recording/montage/montage_options.hpp"

namespace tarnivel::recording {

struct MontageClip {
    std::string caption;
    std::filesystem::path film;
    double start = 0, end = 0;  // seconds of the film
};

// The wanted scenes as parts of the match's films. The manifest is what a review made of them; it may be null. Fails
// with "montage_invalid_clips" for a scene that isn't in the recording, and with "montage_clip_clock_unavailable" for
// one whose moment no film shows: no scene is left out silently.
Result<std::vector<MontageClip>> plan_montage_clips(const MatchPlayback& playback, const Json& manifest,
                                                    const MontageOptions& options, bool in_english);

}
