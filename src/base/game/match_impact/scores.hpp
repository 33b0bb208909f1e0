#pragma once
#include <span>
#include "base/game/match_impact/players.hpp"

// The parts of a player's impact: against the opponent in the same role, among the own team, and as one of the better
// or the worse team.
namespace tarnivel::match_impact {

// How much of what should have been compared was there: 0 to 1.
struct Measured {
    Number score;  // 50 is equal; nothing where too little was there
    double coverage = 0;
};

struct Matchup {
    static constexpr std::array<std::string_view, 4> names = {"combat", "objectives", "tempo", "utility"};
    std::array<Measured, 4> dimensions;

    Measured overall(std::size_t role) const;  // weighed by what the role is there for
    Json reasons() const;                      // up to three records: what stood out, for better or worse
};
Matchup lane_matchup(const Player& player, const Player& opponent);

// What a player is measured by among his team.
std::array<Number, 18> team_contribution_features(const Player& player);

// One for each player, in their order: 20 to 80.
std::vector<Measured> team_contribution_scores(std::span<const Player> players);

// What the player gains or loses by the share that the team had of the match: up to 18 points.
double team_strength_adjustment(std::span<const Player> players, std::int64_t team);

}
