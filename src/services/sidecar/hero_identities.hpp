#pragma once
#include "services/sidecar/match_context.hpp"

// Whose health bars a frame shows
namespace tarnivel::sidecar {

// By the levels that the bars and the game itself tell. The context may be null.
void stamp_hero_level_identities(Json& document, const Json& context, std::uint64_t now_ms);

// Begins to read the names above the enemies' heads where levels don't tell. Never waits.
void read_enemy_nameplates(const Json& document, const Json& nameplates, const NameplateLevelRoster& roster);

}
