#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

enum class FightVerdict : std::uint8_t { favorable, even, unfavorable };

// Who would win a fight between two groups of players right now, and why
struct FightOdds {
    int phase_points = 0, level_points = 0, equipment_points = 0, buff_points = 0, jungle_point = 0, lane_point = 0;
    std::vector<std::string> factors;
    std::vector<std::string> reasons;  // what couldn't be judged; each counts as even

    int score() const {
        return phase_points + level_points + equipment_points + buff_points + jungle_point + lane_point;
    }
    FightVerdict verdict() const {
        return score() > 0 ? FightVerdict::favorable : score() == 0 ? FightVerdict::even : FightVerdict::unfavorable;
    }
    // Something was taken as even for want of knowledge. When a champion is strong is known of few, and doesn't count.
    bool rests_on_guess() const;
    bool is_judged() const;  // nothing else was missing
};

// Players by their places in the match
struct FightGroups {
    std::span<const std::size_t> allies, enemies;
};
struct FightMoment {
    const LiveMatch& match;
    double game_time = 0;
    const Json& power_window = no_plan;  // what the match plan says of this time
    bool has_jungle_edge = false;        // the enemy jungler is dead or far away
    int lane_priority = 0;               // above zero when the allies have it

    static inline const Json no_plan;
};
FightOdds assess_fight_odds(const FightMoment& moment, const FightGroups& groups);

}
