#pragma once
#include "services/sidecar/match_context.hpp"

// Pictures of the minimap are only for who shows the token that the sidecar was told with the match.
namespace tarnivel::sidecar {

// A new token for each game that is recorded; none without a game.
void set_minimap_recording_token(SidecarMatchContextState& state, std::optional<std::int64_t> recorded_game_id);

// Empty when the sidecar can't give pictures of this match.
std::string minimap_recording_token_for(const SidecarMatchContextState& state, const Json& context);

}
