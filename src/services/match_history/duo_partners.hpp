#pragma once
#include <span>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::bridge {
class BridgeState;
}

namespace tarnivel::match_history {

// Those who were in the player's team most often in these matches, up to five, with how often they won together.
Json compute_duo_partners(const bridge::BridgeState& state, std::span<const Json> matches, std::string_view puuid);

}
