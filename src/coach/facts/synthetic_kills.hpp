#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>
#include "base/core/json.hpp"

// In some matches the game tells no kills at all. Then they are read from the scoreboard: who died since the last
// snapshot, and who has a kill more.
namespace tarnivel::coach {

struct ScoreboardStats {
    std::string display_name, team;
    std::int64_t kills = 0, assists = 0, deaths = 0;
    bool operator==(const ScoreboardStats&) const = default;
};
using Scoreboard = std::map<std::string, ScoreboardStats>;  // by the players' ids
Scoreboard scoreboard_stats(const Json& snapshot);

// What is remembered of a match. The kills stay, since tasks are counted anew from every snapshot.
struct SyntheticKills {
    std::optional<double> game_time;
    Scoreboard scoreboard;
    std::vector<Json> events;  // "QuestSyntheticChampionKill"
};

// The snapshot with the kills that it lacks; nothing when it lacks none. Called once for each snapshot of a match.
std::optional<Json> add_synthetic_champion_kills(const Json& snapshot, const Json& focus_player,
                                                 SyntheticKills& memory);

}
