#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::live_client {

// Tells games apart whose id isn't known: an area of the bridge's state.
struct GameInstanceMarker {
    std::optional<std::int64_t> game_id;
    std::uint64_t instance = 0;
    bool active = false;
    std::uint8_t last_transition = 0xFF;  // 0 started, 1 ended, 2 game changed, 0xFF none yet
};

// The match that a reading of the game belongs to, so that results of one never reach another.
struct LiveMatchIdentity {
    std::string user_scope;
    std::string account;
    std::string game;  // the game's id; "unidentified:" and a number; or empty
    std::uint64_t binding_generation = 0;
    bool operator==(const LiveMatchIdentity&) const = default;
};
LiveMatchIdentity live_match_identity_key(const bridge::BridgeState& state);

// The players of a match as one text, whatever their order; nothing when one has no name or two have the same.
std::optional<std::string> roster_signature(const Json& snapshot);

// Whether somebody was killed or an objective fell in the last 12 seconds of the game.
bool has_recent_significant_event(const Json& events, double game_time);

}
