#pragma once
#include "base/core/json.hpp"
#include "services/bridge/bridge_state.hpp"

// Where pages find the pictures of champions and players: with the League client that runs here, else on public hosts.
// Nothing is asked for; whether a picture is there shows when it is loaded.
namespace tarnivel::overlays {

// The champion is given by its id, or as an object that has its id, key or name.
Json resolve_champion_display(const bridge::BridgeState& state, const Json& request);

Json resolve_profile_icon(const Json& request);

}
