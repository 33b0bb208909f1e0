#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include "base/game/live_match.hpp"

// The game doesn't always tell when a dead player returns. Then it is reckoned from his level when he died.
namespace tarnivel::coach {

struct ConditionContext;

// Of one match; by the players' places
struct LifeHistory {
    struct Seen {
        std::uint64_t level = 0;
        double at = 0;  // game time
    };
    std::optional<double> game_time;
    std::map<std::size_t, Seen> alive, deaths;
};
void update_life_history(LifeHistory& history, const ConditionContext& context);

const LiveEvent* latest_death(const LiveMatch& match, const LivePlayer& player);

// Seconds from now. The evidence tells the game's version and the queue.
std::optional<double> estimated_respawn_seconds(const LiveMatch& match, const Json& evidence, const LivePlayer& player,
                                                const LifeHistory& history);

}
