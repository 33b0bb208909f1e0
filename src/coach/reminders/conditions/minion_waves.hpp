#pragma once
#include <cstdint>
#include <optional>
#include <vector>
#include "base/core/json.hpp"

// When minions leave their bases, and which waves bring a cannon. Every match is counted from its own first wave.
namespace tarnivel::coach {

struct MinionWave {
    std::uint32_t index = 0;  // from 1
    double spawns_at = 0;     // game seconds
    bool has_cannon = false;
};

// How much later than usual the first wave came; nothing where the table doesn't hold.
std::optional<double> minion_wave_anchor_shift(const Json& snapshot);
std::vector<MinionWave> minion_wave_schedule(double anchor_shift, double until);
std::optional<MinionWave> latest_minion_wave(const Json& snapshot, double game_time);

// The wave with a cannon that left its base so many seconds ago, for ten seconds; unknown without an anchor.
struct CannonWaveResult {
    std::optional<bool> matches;
    std::uint32_t wave = 0;
};
CannonWaveResult evaluate_cannon_wave(const Json& condition, const Json& snapshot, double game_time);

}
