#pragma once
#include <map>
#include <optional>
#include <string>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// Since when players haven't bought anything. The game tells only what they carry, so their items' value is followed.
class ItemPurchases {
public:
    struct Look {
        std::optional<double> value;                // of the items, in gold
        std::optional<double> since_purchase = {};  // seconds, at most 300; nothing while nobody can know
    };
    Look look_at(const LivePlayer& player, double game_time);
    void forget() { players_.clear(); }

private:
    struct Player {
        std::optional<double> value, bought_at, seen_from;
    };
    std::map<std::string, Player, std::less<>> players_;
};

}
