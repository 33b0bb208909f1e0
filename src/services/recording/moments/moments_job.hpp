#pragma once
#include <filesystem>
#include "services/recording/moments/live_evidence.hpp"
#include "services/recording/moments/moments_owner.hpp"
#include "services/recording/session/recording_session.hpp"

// After a match, its best reminders become moments: at most two, each with all that a page needs to make a clip of it.
namespace tarnivel::recording {

struct MomentsJob {
    std::filesystem::path folder;  // of the recording
    std::string session;
    std::int64_t game_id = 0;
    std::uint64_t started_at_ms = 0;
    std::string owner;
    MomentsConsent consent;
    VideoClock clock;
    bool game_audio = false;  // whether the video has the game's sound
    LiveMoments live;
};

// The official record of a match ("official_truth_v1"), out of the recording's own files; null when it has none.
Json load_official_truth_for_highlights(const std::filesystem::path& folder, const Json& manifest, std::int64_t game_id,
                                        std::uint64_t started_at_ms);

// Ends early, without a word, as soon as anything more important begins or the owner changes his mind.
void run_moments_job(const Recorder& recorder, const MomentsJob& job, const Scope& scope);

// In the background, for a recording that has just ended; or not at all when its owner hasn't agreed to it.
void start_moments_job(Recorder& recorder, const RecordingSession& session);

struct PlannedClip {
    MomentCandidate candidate;
    ClipWindow window;
};
std::vector<PlannedClip> plan_moment_clips(const std::vector<MomentCandidate>& candidates, const Json& segments);

}
