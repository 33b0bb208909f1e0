#pragma once
#include <array>
#include <cmath>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// The statistics of a match's players that their impact is reckoned from, out of details of any source and age.
namespace tarnivel::match_impact {

inline constexpr std::size_t role_count = 5;
inline constexpr std::array<std::string_view, role_count> role_names = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
inline constexpr std::size_t support_role = 4;

using Number = std::optional<double>;  // nothing where the source doesn't tell

inline double tenths(double value) { return std::round(value * 10) / 10; }
inline double hundredths(double value) { return std::round(value * 100) / 100; }

struct TeamTotals {  // at least 1 each, since all are divided by
    double kills = 1, gold = 1, champion_damage = 1, total_damage = 1, damage_taken = 1, ally_healing = 1,
           heal_shield = 1;
};

struct Player {
    std::int64_t participant_id = 0, team_id = 0, champion_id = 0;
    std::size_t role = 0;  // the place among the names
    bool win = false;
    double kills = 0, deaths = 0, assists = 0;
    double rare_event_bonus = 0;  // 0 to 3 points, for stolen monsters and the like

    Number gold_earned, champion_damage, total_damage, damage_taken, creep_score, vision_score, crowd_control;
    Number ally_healing, heal_shield, turret_takedowns, epic_objectives, objective_participation, level;
    Number largest_killing_spree, largest_multi_kill;
    std::array<Number, 18> challenge_facts;  // in the order that the ranking model expects

    TeamTotals team;
    double minutes = 1;  // at least

    double kill_participation() const { return (kills + assists) / team.kills; }
    double kda() const;                          // grows slowly: its logarithm
    Number damage_taken_for_each_death() const;  // a minute; who dies often takes much without being of use
    Number per_minute(Number statistic) const;
};

// Nothing for who has no known role or lacks an id.
std::optional<Player> parse_impact_participant(const Json& participant);
void add_team_totals(std::vector<Player>& players, double minutes);

}
