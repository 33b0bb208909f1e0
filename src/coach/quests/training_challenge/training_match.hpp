#pragma once
#include "coach/quests/training_challenge/judge.hpp"
#include "coach/quests/training_challenge/profile_store.hpp"

namespace tarnivel::coach {

// The challenge that the player has taken on for this match. It stays so, whatever he chooses meanwhile.
class TrainingMatch {
public:
    TrainingMatch(ProfileOwner owner, const TrainingProfile& profile, const TrainingChallenge& challenge);

    struct Told {
        Json view;   // "training_challenge_v1"
        Json toast;  // null when there is nothing new
    };
    Told judge(const ChallengeTick& tick);

    // How it went, once the match is over: stored with his profile, and in the view
    Json settle(bridge::BridgeState& state, std::string_view match_id) const;

private:
    ProfileOwner owner_;
    TrainingProfile before_;  // as it was when the match began
    const TrainingChallenge& challenge_;
    const ChallengeTier& tier_;
    std::unique_ptr<ChallengeJudge> judge_;
    std::set<std::string> told_;
};

// What he has accepted in champion select, for the role that he plays now; none for nothing
const TrainingChallenge* accepted_training(const bridge::BridgeState& state, std::string_view role);

// Nothing when he has chosen another one since. Reads his profile.
std::unique_ptr<TrainingMatch> begin_training_match(bridge::BridgeState& state, const TrainingChallenge& accepted);

}
