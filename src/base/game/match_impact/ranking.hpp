#pragma once
#include <span>
#include "base/game/match_impact/frozen_model.hpp"

namespace tarnivel::match_impact {

struct ScoredPlayer {
    const Player* player = nullptr;
    double role_relative_score = 0;
    double ranking_score = 0;  // orders the team
    double raw_score = 0;      // compares the whole match
    double shown_score = 0;    // in tenths
    Json audit;                // how the scores came about; null unless asked for
};

// Puts the players of each team in the model's order. It gives no points of its own: the team's scores are handed out
// anew. False, with nothing changed, where the players aren't two teams of five.
bool apply_frozen_model(const FrozenModel& model, std::span<ScoredPlayer> players);

}
