#pragma once
#include <optional>
#include <string_view>
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::coach {

// Whether the lanes in the payload come from the running game.
bool is_official_in_game_payload(const Json& payload);

// The role that the user plays: as the running game says, else as it was drafted, else whatever the payload knows.
// Where nobody says, it is the likely one, before the one that the draft's analysis was last asked about.
std::optional<std::string_view> resolve_user_role(const Json& payload, const bridge::BridgeState& bridge,
                                                  std::optional<std::string_view> likely = {});

}
