#pragma once
#include <set>
#include "coach/quests/training_challenge/profile.hpp"

// What pages are shown of a challenge: "training_challenge_v1". Its texts are Chinese; localize_lane_labels() puts
// those of its records into English, and pages have the catalogue's own.
namespace tarnivel::coach {

// What has happened for a challenge in a match
struct ChallengeCount {
    std::uint64_t attempts = 0, successes = 0;
    bool is_closed = false;  // nothing more counts in this match
};

Json challenge_card(const TrainingChallenge& challenge);
Json challenge_match_view(const TrainingChallenge& challenge, const ChallengeCount& count, Json records);

// Adds where the player stands, at the tier that he plays for; also how the match was settled, if it was.
void add_player_progress(Json& view, const TrainingProfile& profile, const TrainingChallenge& challenge,
                         std::string_view tier, const ChallengeResult* settled = nullptr);

// The selected challenge, with the player's matches of this week and the last
Json training_profile_view(const TrainingProfile& profile);

// What is told when a success more has been counted; null when the goal was met before. `told` are the tiers of which
// that was said in this match.
Json challenge_toast(const TrainingChallenge& challenge, const ChallengeTier& tier, const ChallengeCount& count,
                     std::set<std::string>& told);

std::string_view challenge_role_label_zh(std::string_view role);

}
