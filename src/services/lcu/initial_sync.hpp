#pragma once
#include "services/lcu/client_link.hpp"

namespace tarnivel::lcu {

// Asks a client that was just connected where the player is, and does with the answers what events would have done.
void run_initial_sync(ClientLink& link, const Scope& scope, const LcuConnection& connection);

}
