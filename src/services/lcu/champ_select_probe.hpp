#pragma once
#include <string_view>
#include "services/lcu/client_link.hpp"

namespace tarnivel::lcu {

// Asks the client for its champion select, in both forms that it may have, and ends the stored one when the client has
// had none for several probes. The reason says in the log who asked.
void probe_champ_select_http(ClientLink& link, const Scope& scope, const LcuConnection& connection,
                             std::string_view reason);

// Takes a team builder's session in any of its forms; false when it is none.
bool apply_teambuilder_champ_select_session(ClientLink& link, const Json& data);

}
