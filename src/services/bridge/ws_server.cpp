#include "services/bridge/ws_server.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::bridge {

void start_ws_server(const ServiceContext&) { missing<"bridge: local WebSocket server">(); }

}
