#pragma once
#include "services/bridge/bridge_state.hpp"

// When the client closes in the middle of a match, the match still belongs to the account that began it: the player
// stays known until it is over.
namespace tarnivel::lcu {

struct IdentityRetention {
    bool active = false;
    std::int64_t game_id = 0;
    bool game_process_seen = false;
};

// The match that the signed-in player is in, if they are in one.
std::optional<std::int64_t> live_match_game_id(bridge::BridgeState& state);

// The flag says whether the game's process is known to have ended.
IdentityRetention start_identity_retention(bridge::BridgeState& state, bool exit_observed);
bool keep_identity_retention(IdentityRetention& retention, bridge::BridgeState& state, bool exit_observed);

void clear_retained_identity(bridge::BridgeState& state);  // nobody is signed in

}
