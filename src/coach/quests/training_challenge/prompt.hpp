#pragma once
#include <string_view>
#include "coach/quests/training_challenge/profile.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// What the champion-select overlay asks the player about the chosen training challenge, in the client's language. Null
// when there is nothing to ask.
Json build_training_challenge_bp_prompt(const bridge::ServiceContext& context, std::string_view session_key,
                                        std::string_view role);

// The chosen challenge as pages are told of it, in the client's language. `offered` says whether they show it.
Json told_training_profile(const bridge::ServiceContext& context, const TrainingProfile& profile);

// "training_challenge_bp_prompt_v1", in Chinese
Json training_prompt(const TrainingProfile& profile, std::string_view session_key, std::string_view role,
                     std::string_view decision);

}
