#pragma once
#include <optional>
#include <vector>
#include "base/game/live_match.hpp"

// In some matches the game tells no kills at all. Then they are read from the scoreboard: who died since the last
// answer, and who has a kill more.
namespace tarnivel::coach {

struct ScoreCounts {
    std::int64_t kills = 0, assists = 0, deaths = 0;
    bool operator==(const ScoreCounts&) const = default;
};
using Scoreboard = std::vector<ScoreCounts>;  // in the order of all players

// What is remembered of a match. The kills stay, since tasks are counted anew on every tick.
struct SyntheticKills {
    std::optional<double> game_time;
    Scoreboard scoreboard;
    std::vector<Json> events;  // "QuestSyntheticChampionKill"
};

// Takes in the kills that the game hasn't told; none stays where it tells them itself. Called once for each answer of
// the game.
void update_synthetic_kills(SyntheticKills& memory, const LiveMatch& match);

}
