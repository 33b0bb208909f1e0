#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::bridge {

// Offers the live state to local clients on 127.0.0.1:29150.
void start_ws_server(const ServiceContext& context);

}
