#pragma once
#include <string_view>
#include "services/lcu/client_link.hpp"

namespace tarnivel::lcu {

// Ends a champion select that the client has left without saying so: its sessions and all that depended on them are
// cleared, and the pages are told. The reason is only logged.
void clear_stale_champ_select(ClientLink& link, std::string_view reason);

}
