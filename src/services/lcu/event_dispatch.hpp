#pragma once
#include <string_view>
#include "services/lcu/client_link.hpp"

namespace tarnivel::lcu {

// One text frame of the client's event stream: what it tells is stored, and announced to pages and local clients.
// Frames come one after the other, in their order.
void dispatch_lcu_ws_event(ClientLink& link, std::string_view text);

}
