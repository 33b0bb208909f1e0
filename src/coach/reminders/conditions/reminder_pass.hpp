#pragma once
#include <cstdint>
#include <span>
#include <string_view>
#include "base/game/live_match.hpp"
#include "coach/facts/champion_tracker/estimate.hpp"

namespace tarnivel::coach {

// The moment of a match that the rules are held against.
struct ReminderPass {
    const LiveMatch& match;
    const Json& evidence;  // the tick's: whose lane is whose, among others
    const Json& objective_cycles;
    const Json& rules;
    MatchRole role = MatchRole::unknown;
    std::string_view game_id;
    std::uint64_t now_ms = 0;
    bool is_english = false;

    static inline const Json none;
    const Json& opening = none;                       // the opening card of this match and role
    const Json& receipt = none;                       // what the health bars and the minimap show
    const Json* readings = &none;                     // facts, calls and timers that only some conditions need
    std::span<const TrackedChampionEstimate> tracks;  // whose whereabouts can be relied on
    std::uint64_t sample_gap_ms = 1500;               // a hold is broken by a longer gap between two passes

    const Json& reading(std::string_view name) const { return (*readings)[name]; }
};

}
