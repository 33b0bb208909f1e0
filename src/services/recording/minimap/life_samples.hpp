#pragma once
#include <span>
#include <string>
#include <vector>
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

struct LifeSample {
    std::uint64_t game_id = 0;
    std::string session_id, segment_id;
    LifeObservation life;
};

// Who was dead when in a match, in the order of its time. Takes the recordings' entries of the index and reads their
// files.
std::vector<LifeSample> load_minimap_life_samples(std::uint64_t game_id, std::span<const Json> recordings);

}
