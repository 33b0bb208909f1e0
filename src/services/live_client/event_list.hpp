#pragma once
#include "base/core/json.hpp"

namespace tarnivel::live_client {

// The game of a player who came back into his match may count its events anew, as if nothing had happened before.
// Puts what the same match had told until then before what it tells now, with running numbers. A list that goes on as
// ever stays as it is.
void continue_events(const Json& before, Json& document);

}
