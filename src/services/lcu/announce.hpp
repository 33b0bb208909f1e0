#pragma once
#include <string_view>
#include "services/lcu/client_link.hpp"

// How pages and local WebSocket clients hear what the League client says.
namespace tarnivel::lcu {

void emit(ClientLink& link, std::string_view channel, Json payload);  // to all windows
void emit_champ_select_session(ClientLink& link, const Json& session);

// The whole state of the client, after every change of it.
void publish_lcu_update(ClientLink& link);

}
