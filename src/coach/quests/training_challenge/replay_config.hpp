#pragma once
#include <optional>
#include <string>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// For developers, who play a recorded match again: what the player is taken to train in it, whatever he has chosen.
// TARNIVEL_TRAINING_CHALLENGE_REPLAY_CONFIG or TARNIVEL_RUNTIME_REPLAY_CONFIG names the document.
struct TrainingReplayConfig {
    struct Challenge {
        std::string id, role;
        std::string decision;  // in champion select; empty: his own one counts
        bool enabled = true;
    };
    std::optional<Challenge> challenge;
    std::vector<Json> runtime_signals;  // of the recorded match
};

// Nothing, and a warning, when any of it can't be read
std::optional<TrainingReplayConfig> load_training_replay_config();

}
