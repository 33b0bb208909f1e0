#pragma once
#include <map>
#include <optional>
#include <string>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// Since when players haven't bought anything. The game tells only what they carry, so their items' value is followed.
class ItemPurchases {
public:
    // Seconds, at most 300; nothing while nobody can know
    std::optional<double> since_purchase(const LivePlayer& player, std::optional<std::int64_t> worth, double game_time);
    void forget() { players_.clear(); }

private:
    struct Player {
        std::optional<std::int64_t> worth;
        std::optional<double> bought_at, seen_from;
    };
    std::map<std::string, Player, std::less<>> players_;
};

}
