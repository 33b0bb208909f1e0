#pragma once
#include <map>
#include <optional>
#include <span>
#include <string>
#include <utility>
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

// Who was seen alive and who dead at one moment: a bit for each participant of the match, by his number
struct LifeMasks {
    std::uint16_t alive = 0, dead = 0;
};
class LifeMasksBuilder {
public:
    void add(std::uint8_t participant, std::optional<bool> dead);
    LifeMasks masks() const;  // without whom the moment shows more than once: one of the two is somebody else

private:
    LifeMasks seen_;
    std::uint16_t listed_ = 0, repeated_ = 0;
};

// Participants by their champion's key in lower case, and their team
using ChampionTable = std::map<std::pair<std::string, std::uint16_t>, std::uint8_t>;
std::optional<LifeMasks> life_masks(const LifeSample& sample, std::uint64_t game_id, const ChampionTable& participants);

}
