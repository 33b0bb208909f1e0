#pragma once
#include <cstddef>
#include <optional>
#include "base/game/live_match.hpp"
#include "coach/facts/arrivals.hpp"
#include "coach/facts/item_prices.hpp"
#include "coach/facts/self_position.hpp"

namespace tarnivel::coach {

// What is known of the match when its players are described
struct PlayerFactInputs {
    const LiveMatch& match;
    const Whereabouts& places;
    ItemPrices prices;

    std::optional<MapPoint> seen_self;  // on the minimap, just now
    std::optional<MapPoint> anchor;     // the same, else where the player surely is
    SelfPosition position;              // else where he probably is
    ArrivalModel dragon, baron;

    // Where a player was seen at most two seconds ago
    std::optional<SeenPlace> just_seen(const LivePlayer& player) const;
};

// One player from the local player's point of view: who he is, where he is or was, and how the two compare.
Json player_facts(const PlayerFactInputs& inputs, const LivePlayer& player);

Json role_of(const LivePlayer& player);  // "TOP" … "SUPPORT"; null for an unknown one

}
