#pragma once
#include <cstdint>
#include <optional>
#include <vector>
#include "coach/reminders/conditions/condition_context.hpp"

// When minions leave their bases, and which waves bring a cannon. Every match is counted from its own first wave.
namespace tarnivel::coach {

struct MinionWave {
    std::uint32_t index = 0;  // from 1
    double spawns_at = 0;     // game seconds
    bool has_cannon = false;
};

// How much later than usual the first wave came; nothing where the table doesn't hold.
std::optional<double> minion_wave_anchor_shift(const LiveMatch& match);
std::vector<MinionWave> minion_wave_schedule(double anchor_shift, double until);
std::optional<MinionWave> latest_minion_wave(const LiveMatch& match, double game_time);

// Whether a wave with a cannon has left its base so many seconds ago, for ten seconds; unknown without an anchor
ConditionAnswer evaluate_cannon_wave(const Json& condition, const ConditionContext& context);

// When the river's crabs first appear, and for which versions of the game that holds
const Json& scuttle_schedule();

}
