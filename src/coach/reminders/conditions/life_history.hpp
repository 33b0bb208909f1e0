#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include "base/core/json.hpp"

// The game doesn't always tell when a dead player returns. Then it is reckoned from his level when he died.
namespace tarnivel::coach {

struct ConditionContext;

// Of one match; by player
struct LifeHistory {
    struct Seen {
        std::uint64_t level = 0;
        double at = 0;  // game time
    };
    std::optional<double> game_time;
    std::map<std::string, Seen, std::less<>> alive, deaths;
};
void update_life_history(LifeHistory& history, const ConditionContext& context);

std::string player_identity(const Json& player);                               // in lower case; may be empty
std::optional<double> latest_death(const Json& snapshot, const Json& player);  // game time

// Seconds from now. The evidence tells the game's version and the queue.
std::optional<double> estimated_respawn_seconds(const Json& snapshot, const Json& evidence, const Json& player,
                                                const LifeHistory& history);

}
