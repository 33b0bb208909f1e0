#pragma once
#include <compare>
#include "coach/quests/training_challenge/profile.hpp"
#include "services/bridge/bridge_state.hpp"

// The stored profiles, one for each League account of each user
namespace tarnivel::coach {

struct ProfileOwner {
    std::string user, account;
    auto operator<=>(const ProfileOwner&) const = default;
};
ProfileOwner current_profile_owner();

// Before there were accounts, everybody had one file: it becomes the profile of the first account without one. Whoever
// goes past the functions below and may store a profile calls this first.
Result<> claim_legacy_profile(const ProfileOwner& owner);

using ProfileChange = std::function<void(TrainingProfile&)>;

// The profile with this change, which nobody else's gets lost by. What can't be stored now is stored with the next one.
TrainingProfile change_training_profile(bridge::BridgeState& state, const ProfileOwner& owner, ProfileChange change);

// The same without a change of the caller's own: as it is now
TrainingProfile current_training_profile(bridge::BridgeState& state, const ProfileOwner& owner);

}
