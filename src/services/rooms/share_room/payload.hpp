#pragma once
#include <string>
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::rooms {

// All that friends see of the draft: {snapshot, analysis, status}.
Json build_share_room_payload(const bridge::BridgeState& state);

// Changes when friends would see something else; the times at which it was built don't count.
std::string share_payload_fingerprint(const Json& payload);

}
