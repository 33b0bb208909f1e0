#pragma once
#include "services/companion/runtime_store.hpp"

namespace tarnivel::companion {

// Keeps the companion informed of the machine's sleep and the player's desktop until the scope ends. Where the system
// doesn't tell, only the presence worker sees whether he is there.
void listen_to_session(const Scope& scope, RuntimeStore& store);

}
