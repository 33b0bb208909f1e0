#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::app {

// Lets the parts of the program that follow the League client hear of it, each what it needs.
void connect_client_followers(const bridge::ServiceContext& context);

}
