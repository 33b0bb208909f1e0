#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/roles.hpp"

// How the player's side stands at this moment, and whether a turn of the match has held long enough to plan anew.
namespace tarnivel::coach {

struct PowerSigns {
    MatchRole role = MatchRole::unknown;
    std::string_view phase;
    double power_lead = 0;      // the player's team minus the other
    const Json& lane_pressure;  // the minions of each lane, by its name; null when they weren't counted
    double health = 0;          // a part of 1; 0 when unknown
    const Json& economy_swing;  // null when there was none
};
// {state, source, goldPhase, goldDiff, economySwing, lanePressure, healthPctSecondary, evidence, policy}; the state is
// "ahead", "behind" or "balanced".
Json build_runtime_power_state(const PowerSigns& signs);

// "ahead", "behind", "balanced", or what the caller says for a lead that is neither small nor large.
std::string_view coarse_gold_phase(double power_lead, std::string_view otherwise);

struct TurningPointCandidate {
    std::string key;
    std::uint64_t seen_since_ms = 0;
};
inline constexpr std::uint64_t turning_point_holds_ms = 20'000;
// True once the same turn has been seen for that long, and no other in between.
bool turning_point_candidate_stable(TurningPointCandidate& candidate, std::string_view key, std::uint64_t now_ms);

}
